/*
 * Wraps a tile in a context menu made of up to three groups: volumes, statistics and moderation.
 * Each group is a list that is empty when it doesn't apply, and separators are put between those
 * that remain. The volumes are read and written by identity in their own stores. Moderation takes
 * the running call from the session store, checks what the viewer may do, and sends changes
 * through setGrant and kick.
 */
import { CallGrant } from "@proto/ulmera/v1/domain/call_pb";
import { AudioLines, Mic, ShieldMinus, ShieldPlus, UserX } from "lucide-react";
import { type ReactElement, useState } from "react";
import { activeCallSessionStore } from "@/derived/calls/call-session";
import { hasCallGrant, isCallModerator, useCallModeration } from "@/derived/calls/moderation";
import { useChatPermissions } from "@/derived/chats/permissions";
import { useTranslate } from "@/i18n/i18n";
import { useRow, useValue } from "@/lib/store/hooks";
import type { MediaParticipant } from "@/media/media-room";
import { streamAudioOf } from "@/media/sound-effect";
import { useTracks } from "@/media/use-media-room";
import { participantStreamVolumesStore, participantVolumesStore } from "@/media/volumes";
import { participantStatsSlot } from "@/shell/slots/calls";
import { ActionMenu } from "@/ui/menus/ActionMenu";
import type { ActionMenuItem } from "@/ui/menus/action-menu-items";
import { useConfirm } from "@/ui/overlays/ConfirmProvider";
import { kick, setGrant } from "./moderate";
import { usePerson } from "./use-person";
import { VolumeSlider } from "./VolumeSlider";

/**
 * The state of the statistics belongs to the tile, because their panel can be closed from outside
 * this menu.
 */
type Props = {
  participant: MediaParticipant;
  isStatsOpen: boolean;
  /** Missing where the tile has no room for them. */
  onToggleStats: (() => void) | undefined;
  /** The tile. */
  children: ReactElement;
};

/** What can be done about somebody in the call. */
export function TileMenu({ participant, isStatsOpen, onToggleStats, children }: Props) {
  const translate = useTranslate();
  const { name } = usePerson(participant);
  // As long as nothing fills the slot, there is no entry for statistics either.
  const hasStats = useValue(participantStatsSlot.filling) !== null;
  const moderation = useModerationItems(participant, name);
  const volumes: ActionMenuItem = {
    kind: "custom",
    render: <Volumes participant={participant} />,
  };
  // Empty groups are dropped before the separators are placed, so none stands first, last or twice
  // in a row between groups. Three groups get two separators; one's own tile with nothing but
  // statistics gets none.
  const groups = [
    // Nobody hears themselves.
    participant.isLocal ? [] : [volumes],
    hasStats && onToggleStats
      ? [
          {
            kind: "check" as const,
            label: translate("ulmera.calls.participant.stats.title"),
            checked: isStatsOpen,
            onSelect: onToggleStats,
          },
        ]
      : [],
    moderation,
  ].filter((items) => items.length > 0);
  // On one's own small tile there is nothing to choose.
  const [isOpen, setOpen] = useState(false);
  // The menu is controlled so that opening can be refused: with no groups, a request to open
  // leaves isOpen false.
  return (
    <ActionMenu
      mode="context"
      open={isOpen}
      onOpenChange={(next) => setOpen(next && groups.length > 0)}
      title={name}
      trigger={children}
      items={groups.flatMap((items, index) =>
        index === 0 ? items : [{ kind: "separator" as const }, ...items],
      )}
      contentClassName="w-64 **:data-[slot=context-menu-item]:min-h-9"
    />
  );
}

/**
 * A component of its own, so that dragging a slider redraws the sliders through their store rows
 * and not the whole menu.
 */
function Volumes({ participant }: { participant: MediaParticipant }) {
  const translate = useTranslate();
  const { identity } = participant;
  // Nothing stored counts as 100 percent. A voice can be raised to 200, with the red part from 120
  // on, while a stream stops at 100.
  const voice = useRow(participantVolumesStore, identity) ?? 100;
  const stream = useRow(participantStreamVolumesStore, identity) ?? 100;
  // The second slider is there only while the participant has stream audio. Its value is stored
  // apart from that of the voice.
  const hasStream = streamAudioOf(useTracks(participant)) !== undefined;
  return (
    <>
      <VolumeSlider
        icon={<Mic />}
        label={translate("ulmera.calls.participant.volume.mic")}
        value={voice}
        onValueChange={(percent) => participantVolumesStore.setKey(identity, percent)}
        max={200}
        threshold={120}
      />
      {hasStream && (
        <VolumeSlider
          icon={<AudioLines />}
          label={translate("ulmera.calls.participant.volume.stream")}
          value={stream}
          onValueChange={(percent) => participantStreamVolumesStore.setKey(identity, percent)}
          max={100}
          participant={participant}
          audioSource="screen_share_audio"
        />
      )}
    </>
  );
}

const rights = [
  [CallGrant.SPEAK, "ulmera.calls.moderation.speak"],
  [CallGrant.VIDEO, "ulmera.calls.moderation.video"],
  [CallGrant.SHARE_SCREEN, "ulmera.calls.moderation.screen"],
] as const;

/** What only moderators can do, to others only, and never to whom the chat belongs. */
function useModerationItems({ identity, isLocal }: MediaParticipant, name: string) {
  const translate = useTranslate();
  const confirm = useConfirm();
  const session = useValue(activeCallSessionStore);
  // The session may be missing, but these hooks must run on every render, so they take undefined
  // ids and the check comes after them.
  const { canModerate, participantOf } = useCallModeration(session?.callId, session?.chatId);
  const { ownerId } = useChatPermissions(session?.chatId);
  const entry = participantOf(identity);
  // Any one of these is enough for no moderation at all: no call, no right to moderate, oneself,
  // somebody without an entry in the call, or the chat's owner. Past this line the session and the
  // entry are certain to exist.
  if (!session || !canModerate || isLocal || !entry || identity === ownerId) return [];
  // Fixed when the items are built. Should the session change while the question is open, the kick
  // still goes to the call it was asked for.
  const target = { callId: session.callId, targetUserId: identity };
  const isModerator = isCallModerator(entry);
  const askToKick = async () => {
    const isSure = await confirm({
      title: translate("ulmera.calls.moderation.confirmKick.title"),
      description: translate("ulmera.calls.moderation.confirmKick.description", { name }),
      confirmLabel: translate("ulmera.calls.moderation.kick"),
    });
    if (isSure) await kick(target);
  };
  return [
    { kind: "label", label: translate("ulmera.calls.moderation.title") },
    ...rights.map(([grant, key]) => {
      // The tick comes from the entry and isn't changed here. Choosing the item asks for the
      // opposite of what was shown, and the menu stays open so that several rights can be changed
      // in a row.
      const checked = hasCallGrant(entry, grant);
      const onSelect = () => void setGrant(target, grant, !checked);
      return { kind: "check", label: translate(key), checked, keepOpen: true, onSelect } as const;
    }),
    { kind: "separator" },
    {
      kind: "action",
      destructive: true,
      icon: isModerator ? <ShieldMinus /> : <ShieldPlus />,
      label: translate(
        isModerator
          ? "ulmera.calls.moderation.revokeModerator"
          : "ulmera.calls.moderation.grantModerator",
      ),
      // Being a moderator is handled as one more grant, so the same call gives and takes it. This
      // happens without a question, unlike a kick.
      onSelect: () => void setGrant(target, CallGrant.MANAGE_PARTICIPANTS, !isModerator),
    },
    {
      kind: "action",
      destructive: true,
      icon: <UserX />,
      label: translate("ulmera.calls.moderation.kick"),
      onSelect: () => void askToKick(),
    },
  ] satisfies ActionMenuItem[];
}
