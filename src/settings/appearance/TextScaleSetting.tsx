import { useRef } from "react";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { setTextScale, textScaleRange, textScaleStore } from "@/ui/theme/text-scale";
import { SliderRow } from "./SliderRow";

/** How large all text is. */
export function TextScaleSetting() {
  const translate = useTranslate();
  const row = useRef<HTMLDivElement>(null);
  const top = () => row.current?.getBoundingClientRect().top ?? 0;
  const change = (scale: number) => {
    const topBefore = top();
    setTextScale(scale);
    // What stands above has grown too: the slider must not slip away from the pointer.
    row.current?.closest('[data-slot="settings-page-body"]')?.scrollBy(0, top() - topBefore);
  };
  return (
    <div ref={row}>
      <SliderRow
        label={translate("ulmera.settings.appearance.textSize.title")}
        start={<span className="text-[12px]">A</span>}
        end={<span className="text-[20px]">A</span>}
        {...textScaleRange}
        value={useValue(textScaleStore)}
        onValueChange={change}
      />
    </div>
  );
}
