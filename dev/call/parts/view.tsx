import { CallView } from "@/calls/view/entry";

/** The call in full, as the app shows it. */
export default function View() {
  return (
    <div className="h-dvh">
      <CallView onMinimize={() => {}} onLeave={() => {}} />
    </div>
  );
}
