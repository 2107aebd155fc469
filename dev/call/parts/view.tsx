import { CallView } from "@/calls/view/entry";

const leave = () => {
  globalThis.madeUpCall.left++;
};

/** The call in full, as the app shows it. */
export default function View() {
  return (
    <div className="h-dvh">
      <CallView onMinimize={() => {}} onLeave={leave} />
    </div>
  );
}
