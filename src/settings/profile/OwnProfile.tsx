/*
 * Shows the user's own card and turns it into an editor in place. Three things are saved in three
 * ways: name, handle and bio go through the form when it is submitted, the custom status through a
 * StatusDraft of its own, and a picture as soon as the picker delivers it. Starting, cancelling
 * and finishing must therefore each deal with the form and the draft together. What is typed also
 * feeds the hero, which previews it, and the check of the handle, which can hold back saving.
 */
import { Pencil } from "lucide-react";
import { useEffect, useState } from "react";
import { useWatch } from "react-hook-form";
import { ulmera } from "@/client/current-client";
import { normalizeHandle } from "@/derived/handles/handle-rules";
import { handleStatusKey } from "@/derived/handles/handle-verdicts";
import { useHandleAvailability } from "@/derived/handles/use-handle-availability";
import { useTranslate } from "@/i18n/i18n";
import { trackAnalytics } from "@/identity/analytics";
import { useRow } from "@/lib/store/hooks";
import { useAppModeFeatures } from "@/shell/app-mode";
import { userLabel } from "@/text/names";
import { Button } from "@/ui/controls/Button";
import { FieldError } from "@/ui/controls/Field";
import { useHistoryLayer } from "@/ui/history/use-history-layer";
import { DialogSubmit } from "@/ui/overlays/DialogParts";
import { useDialogState } from "@/ui/overlays/dialog-context";
import { AvatarPicker } from "@/ui/peer/AvatarPicker";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { StatusDraft } from "@/widgets/custom-status/status-draft";
import { ProfileBioSection } from "@/widgets/profile/ProfileBioSection";
import { ProfileHero } from "@/widgets/profile/ProfileHero";
import { PROFILE_ACTION_BUTTON_CLASS } from "@/widgets/profile/styles";
import { NowPlayingSection } from "./NowPlayingSection";
import { ProfileEditor } from "./ProfileEditor";
import { ProfileFooterRow } from "./ProfileFooterRow";
import { ProfilePanel } from "./ProfilePanel";
import { ProfilePicture } from "./ProfilePicture";
import { type ProfileValues, useProfileForm } from "./use-profile-form";

/**
 * The editor takes this as its id and the save button as its form. The two are rendered apart, so
 * both must keep using the same value.
 */
const EDIT_FORM_ID = "profile-edit-form";

type Props = { userId: string; isOpen: boolean };

/** The user's own card, where they change it. */
export function OwnProfile({ userId, isOpen }: Props) {
  const translate = useTranslate();
  const client = ulmera();
  const { isSheet } = useDialogState();
  const { hasProfileContacts } = useAppModeFeatures();
  const user = useRow(client.stores.users, userId);
  const [isEditing, setEditing] = useState(false);
  // The initializer makes one draft for the life of the mounted card; a new one on each render
  // would lose what was typed.
  const [status] = useState(() => new StatusDraft());
  useEffect(() => {
    // Who closes the card doesn't want what they typed last.
    if (!isOpen) status.stop();
    // Also covers a card that is unmounted while still open, where the line above never runs.
    return () => status.stop();
  }, [isOpen, status]);

  // Runs only after the form was saved. Flushing sends the status typed last, which would
  // otherwise be left waiting; after a refusal the editor stays open and nothing is flushed.
  const { form, submit, restore } = useProfileForm(user, () => {
    status.flush();
    setEditing(false);
  });
  const { errors, isSubmitting } = form.formState;
  // useWatch types every field as optional. The cast holds because useProfileForm gives all three
  // a default.
  const typed = useWatch({ control: form.control }) as ProfileValues;
  const check = useHandleAvailability(isEditing ? typed.handle : "", user?.handle);

  // The form and the draft are both filled from the current record, so the editor opens with what
  // is stored now and not with leftovers of an earlier attempt.
  const edit = () => {
    restore();
    status.begin({ emoji: user?.statusEmoji ?? "", text: user?.statusText ?? "" });
    setEditing(true);
  };
  // The counterpart of the callback given to useProfileForm: the draft is stopped here, not
  // flushed, so a status still waiting isn't sent.
  const cancel = () => {
    restore();
    status.stop();
    setEditing(false);
  };
  useHistoryLayer(isOpen && isSheet && isEditing, cancel);

  const label = user ? userLabel(user) : translate("ulmera.profile.title");
  // Independent of the form: cancelling later resets name, handle and bio but doesn't bring back
  // the former picture. The event is counted only once the update has succeeded.
  const savePicture = async (avatarFileId: string) => {
    await client.users.updateProfile({ avatarFileId });
    trackAnalytics("avatar_upload");
  };
  // While editing, name and handle follow the typing and fall back to the stored ones when nothing
  // usable is left: a name of two spaces trims to nothing, so the label is shown. Without a hero
  // the panel shows its title instead.
  const hero = user && (hasProfileContacts || isEditing) && (
    <ProfileHero
      user={user}
      dense={isSheet}
      showText={!isSheet || !isEditing}
      title={(isEditing && typed.displayName.trim()) || label}
      handle={(isEditing && normalizeHandle(typed.handle)) || user.handle}
      isCopyable={!isEditing}
      avatar={
        <ProfilePicture key={isEditing ? "picker" : "picture"}>
          {isEditing ? (
            <AvatarPicker client={client} user={user} size="2xl" onFile={savePicture} />
          ) : (
            <UserAvatar user={user} size="2xl" showPresence />
          )}
        </ProfilePicture>
      }
    />
  );
  // Saving waits while the handle is being checked and stays disabled for each status that has a
  // message to show.
  const isRefused = check.status === "checking" || handleStatusKey(check.status) !== null;
  const save = (
    <DialogSubmit
      form={EDIT_FORM_ID}
      pageChildren={translate("common.actions.save")}
      loading={isSubmitting}
      disabled={isRefused}
      className={isSheet ? undefined : PROFILE_ACTION_BUTTON_CLASS}
    >
      {translate("ulmera.settings.forum.saveChanges")}
    </DialogSubmit>
  );
  // An error on the root belongs to no single field, so it is shown in the footer; the editor
  // shows those of the fields.
  const formError = isEditing && errors.root?.message;
  // The two keys differ so that React mounts a new row when the buttons change, which plays its
  // entrance again.
  const buttons = isEditing ? (
    <ProfileFooterRow key="editing">
      <Button variant="secondary" onClick={cancel} className={PROFILE_ACTION_BUTTON_CLASS}>
        {translate("common.actions.cancel")}
      </Button>
      {save}
    </ProfileFooterRow>
  ) : (
    <ProfileFooterRow key="reading">
      <Button variant="secondary" onClick={edit} className={PROFILE_ACTION_BUTTON_CLASS}>
        <Pencil />
        {translate("ulmera.profile.editProfile")}
      </Button>
    </ProfileFooterRow>
  );
  // On a sheet the save button moves out of the footer and Cancel is left out, since going back
  // cancels there. The footer then appears only for a form error.
  const isSaveInHeader = isSheet && isEditing;
  return (
    <ProfilePanel
      title={label}
      isTitleShown={!hero}
      hero={hero}
      isLoading={!user}
      onBack={isEditing ? cancel : undefined}
      footer={
        user &&
        (formError || !isSaveInHeader) && (
          <>
            {formError && <FieldError className="text-center text-sm">{formError}</FieldError>}
            {!isSaveInHeader && buttons}
          </>
        )
      }
    >
      {isSaveInHeader && save}
      {isEditing && user && (
        <ProfileEditor
          id={EDIT_FORM_ID}
          form={form}
          onSubmit={submit}
          user={user}
          check={check}
          status={status}
        />
      )}
      {!isEditing && user?.bio && <ProfileBioSection bio={user.bio} />}
      <NowPlayingSection userId={userId} isSelf />
    </ProfilePanel>
  );
}
