/*
 * Lays out the page about the running build: build facts, news, updates, distribution, endpoints
 * and links, from top to bottom. Build facts and endpoints are constants imported from the app's
 * configuration, while the distribution mode and release cycle are read from stores and can change
 * while the page is open. The plain facts all go through one row component, which also settles how
 * a missing value looks.
 */
import type { ReactNode } from "react";
import { useTranslate } from "@/i18n/i18n";
import { distributionMode, releaseCycle } from "@/identity/public-config";
import { appBuiltAt, appCommit, appConfig, appVersion } from "@/lib/app-config";
import { useValue } from "@/lib/store/hooks";
import {
  SettingsBlock,
  SettingsPageBody,
  SettingsRows,
} from "@/widgets/settings-shell/SettingsBlock";
import { AboutLinks } from "./AboutLinks";
import { NewsButton } from "./NewsButton";
import { platformName } from "./platform-name";
import { UpdatesBlock } from "./UpdatesBlock";

/**
 * Joined with a short name to form each key, for example "ulmera.settings.about.version".
 */
const texts = "ulmera.settings.about";

/** Which build runs, and what it talks to. */
export function AboutSection() {
  const translate = useTranslate();
  // Subscribed to, not read once, so a later change of mode or cycle redraws the rows.
  const mode = useValue(distributionMode);
  const cycle = useValue(releaseCycle);
  // The pinned flag only picks the words after the mode; the mode itself comes from the store
  // either way.
  const { iam, ulmera, web, modePinned } = appConfig;
  // Just these two cycles have a text: "beta" gives the key ending in "cycleBeta", "ga" the one
  // ending in "cycleGa". Any other value shows a dash, so no key is looked up for it.
  const cycleText =
    cycle === "beta" || cycle === "ga"
      ? translate(`${texts}.${cycle === "beta" ? "cycleBeta" : "cycleGa"}`)
      : "—";
  return (
    <SettingsPageBody
      title={translate(`${texts}.title`)}
      description={translate(`${texts}.description`)}
    >
      <div className="mt-3 flex flex-col gap-7">
        <div className="flex flex-col gap-3">
          <SettingsBlock title={translate(`${texts}.buildTitle`)} isCaption>
            <SettingsRows>
              <AboutRow label={translate(`${texts}.version`)} value={appVersion} />
              <AboutRow label={translate(`${texts}.commit`)} value={appCommit} />
              <AboutRow label={translate(`${texts}.buildDate`)} value={appBuiltAt} />
              <AboutRow label={translate(`${texts}.platform`)} value={platformName} />
              <AboutRow label={translate(`${texts}.environment`)} value={iam.environment} />
            </SettingsRows>
          </SettingsBlock>
          <NewsButton />
        </div>
        <UpdatesBlock />
        <SettingsBlock title={translate(`${texts}.distributionTitle`)} isCaption>
          <SettingsRows>
            <AboutRow
              label={translate(`${texts}.mode`)}
              value={`${mode} · ${translate(`${texts}.${modePinned ? "modePinned" : "modeDynamic"}`)}`}
            />
            <AboutRow label={translate(`${texts}.cycle`)} value={cycleText} />
          </SettingsRows>
        </SettingsBlock>
        <SettingsBlock title={translate(`${texts}.connectionTitle`)} isCaption>
          <SettingsRows>
            <AboutRow label={translate(`${texts}.iamEndpoint`)} value={iam.baseUrl} />
            <AboutRow label={translate(`${texts}.wsEndpoint`)} value={ulmera.wsUrl} />
            <AboutRow label={translate(`${texts}.webBase`)} value={web.baseUrl} />
          </SettingsRows>
        </SettingsBlock>
        <AboutLinks />
      </div>
    </SettingsPageBody>
  );
}

/**
 * Long values such as endpoints are cut to the width of the row, and the title attribute keeps the
 * full text within reach. An empty value shows a dash.
 */
const AboutRow = ({ label, value }: { label: ReactNode; value: string }) => (
  <div className="flex min-h-11 items-center justify-between gap-4">
    <span className="shrink-0 text-muted-foreground">{label}</span>
    <span title={value} className="truncate font-mono text-xs">
      {value || "—"}
    </span>
  </div>
);
