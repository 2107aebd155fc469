import { useTranslate } from "@/i18n/i18n";
import { PROFILE_SECTION_LABEL_CLASS } from "./styles";

/** What people say about themselves. Without a text there is no section. */
export function ProfileBioSection({ bio }: { bio: string }) {
  const translate = useTranslate();
  return (
    <section className="rounded-2xl bg-tint-rest px-4 py-3">
      <h3 className={PROFILE_SECTION_LABEL_CLASS}>{translate("ulmera.settings.profile.bio")}</h3>
      <p className="mt-1 whitespace-pre-wrap break-words">{bio}</p>
    </section>
  );
}
