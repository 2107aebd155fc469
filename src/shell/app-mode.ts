/*
 * Chooses between two fixed sets of features by the distribution mode: "b2b" gets the one for
 * companies, any other value the one for everybody.
 */
import { distributionMode } from "@/identity/public-config";
import { derived } from "@/lib/store/derived";
import { useValue } from "@/lib/store/hooks";

const forCompanies = {
  hasHubCalendar: true,
  hasSoundboard: false,
  hasGameDetection: false,
  hasProfileContacts: false,
  hasPrivacySettings: false,
};

/**
 * Taken from the set for companies, so a feature added there must be given below too, or type
 * checking fails.
 */
export type AppModeFeatures = typeof forCompanies;

const forEverybody: AppModeFeatures = {
  hasHubCalendar: false,
  hasSoundboard: true,
  hasGameDetection: true,
  hasProfileContacts: true,
  hasPrivacySettings: true,
};

/** What this edition offers. Screens ask for a feature, never for the edition. */
export const appModeFeatures = derived(() =>
  distributionMode.get() === "b2b" ? forCompanies : forEverybody,
);

export const useAppModeFeatures = (): AppModeFeatures => useValue(appModeFeatures);
