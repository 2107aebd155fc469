import { useTranslate } from "@/i18n/i18n";
import { Button } from "@/ui/controls/Button";

/** The next rows of a list that is longer than what is loaded. */
export function ShowMoreButton({ loading, onClick }: { loading: boolean; onClick: () => void }) {
  const translate = useTranslate();
  return (
    <Button
      variant="ghost"
      size="sm"
      loading={loading}
      onClick={onClick}
      className="mx-auto mt-2 flex text-primary-text"
    >
      {translate("ulmera.right.info.loadMore")}
    </Button>
  );
}
