import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { setTextScale, textScaleRange, textScaleStore } from "@/ui/theme/text-scale";
import { SliderRow } from "./SliderRow";

/** How large all text is. */
export function TextScaleSetting() {
  const translate = useTranslate();
  return (
    <SliderRow
      label={translate("ulmera.settings.appearance.textSize.title")}
      start={<span className="text-[12px]">A</span>}
      end={<span className="text-[20px]">A</span>}
      {...textScaleRange}
      value={useValue(textScaleStore)}
      onValueChange={setTextScale}
    />
  );
}
