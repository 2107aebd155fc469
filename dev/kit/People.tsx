/*
 * Shows avatars, names and avatar pickers for a fixed cast of sample users and chats. The data is
 * built once when the module loads, and PeerWorldProvider supplies sampleWorld to the components
 * beneath it. The pickers share a fake client whose upload waits, measures the image and returns a
 * fixed sample file. Only the first picker feeds its result back, through the fileId state.
 */
import { create } from "@bufbuild/protobuf";
import { ChatKind, ChatSchema } from "@proto/ulmera/v1/domain/chat_pb";
import { MediaFileSchema } from "@proto/ulmera/v1/domain/media_pb";
import { PresenceMode } from "@proto/ulmera/v1/domain/user_pb";
import { useState } from "react";
import { uuidFromString } from "@/schema/ids";
import type { Size } from "@/ui/controls/size-scale";
import { Avatar } from "@/ui/peer/Avatar";
import { AvatarPicker } from "@/ui/peer/AvatarPicker";
import { AvatarStack } from "@/ui/peer/AvatarStack";
import { ChatAvatar } from "@/ui/peer/ChatAvatar";
import { DisplayName } from "@/ui/peer/DisplayName";
import { MessageMediaThumb } from "@/ui/peer/MessageMediaThumb";
import { PeerWorldProvider } from "@/ui/peer/peer-world";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { Row, Section } from "./Section";
import { idOf, samplePerson, sampleWorld } from "./sample-people";

/**
 * The order matters: the avatar row pairs each person with the size at the same index, and later
 * examples pick people by index, such as people[3] for the verified one. Display names serve as
 * React keys and must stay unique.
 */
const people = [
  samplePerson(1, { displayName: "Artem Belov" }),
  samplePerson(2, { displayName: "Kira Sato", picture: 101, presenceMode: PresenceMode.AWAY }),
  samplePerson(3, { displayName: "Tomas Reed", presenceMode: PresenceMode.DND }),
  samplePerson(4, { displayName: "Lena Orlova", picture: 102, verified: true }),
  samplePerson(5, { displayName: "Maya Cohen", presenceMode: PresenceMode.DND }),
  samplePerson(6, { displayName: "Иван Петров" }),
  samplePerson(7, { displayName: "Dana Kim", picture: 103, presenceMode: PresenceMode.AWAY }),
  samplePerson(8, { displayName: "🚀 Launch", isOnline: false }),
];
/**
 * Kept out of people because that list has exactly one size per person; a ninth entry would read
 * sizes[8], which is undefined.
 */
const loading = samplePerson(9, { displayName: "Still loading", picture: 199 });
/**
 * Eight sizes for eight people: index 0 gets 2xs and index 7 gets 3xl.
 */
const sizes: Size[] = ["2xs", "xs", "sm", "md", "lg", "xl", "2xl", "3xl"];

/**
 * Builds a chat from a small sample number, which idOf and uuidFromString turn into the id. Fields
 * that are left out keep their protobuf defaults.
 */
const chat = (number: number, kind: ChatKind, fields: { title?: string; iconColor?: number }) =>
  create(ChatSchema, { id: uuidFromString(idOf(number)), kind, ...fields });
/**
 * The direct chat is created without the helper because it is described by its two users, numbers
 * 1 and 2 from people, and is given no id or title. One topic has no iconColor, to show that case
 * next to the coloured ones.
 */
const chats = [
  chat(20, ChatKind.SAVED, {}),
  create(ChatSchema, {
    kind: ChatKind.DIRECT,
    dmUserAId: uuidFromString(idOf(1)),
    dmUserBId: uuidFromString(idOf(2)),
  }),
  chat(21, ChatKind.GROUP, { title: "Studio North" }),
  chat(22, ChatKind.TOPIC, { title: "Releases", iconColor: 0x8eee98 }),
  chat(23, ChatKind.TOPIC, { title: "Design review", iconColor: 0x7a3ea8 }),
  chat(24, ChatKind.TOPIC, { title: "General" }),
];

export function People() {
  const [fileId, setFileId] = useState<string | null>(null);
  const client = {
    media: {
      // Imitates a slow upload: waits one second, then decodes the blob to learn its size. A blob
      // that can't be decoded as an image makes the promise reject.
      upload: async ({ blob }: { blob: Blob }) => {
        await new Promise((resolve) => setTimeout(resolve, 1000));
        const { width, height } = await createImageBitmap(blob);
        // Leaves a trace of what the picker sent in the data-uploaded attribute of the body, for
        // example "image/png 640 × 640" for a PNG of that size.
        document.body.dataset.uploaded = `${blob.type} ${width} × ${height}`;
        // The reply doesn't depend on the blob: it is the file with number 103, a picture number
        // also used in people.
        return create(MediaFileSchema, { id: uuidFromString(idOf(103)) });
      },
    },
  };
  // The second avatar row has twelve entries, matching the twelve letter pairs. Index 0 takes
  // "AM", spreads it to "A M" so that it reads as two words, and uses --peer-color-0; index 11
  // ends at "L X" and --peer-color-11. In the chat row the key joins title and kind, because the
  // saved and direct chats are given no title and the topics share one kind.
  return (
    <PeerWorldProvider value={sampleWorld}>
      <Section title="Avatars" className="md:col-span-2">
        <Row className="items-end gap-5">
          {people.map((user, index) => (
            <UserAvatar key={user.displayName} user={user} size={sizes[index]} showPresence />
          ))}
        </Row>
        <Row className="gap-2.5">
          {Array.from({ length: 12 }, (_, index) => (
            <Avatar
              key={String(index)}
              url={null}
              title={
                "AM BN CO DP EQ FR GS HT IU JV KW LX".split(" ")[index]?.split("").join(" ") ?? ""
              }
              size="md"
              fallbackColor={`var(--peer-color-${index})`}
            />
          ))}
        </Row>
      </Section>
      <Section title="People and chats">
        <Row>
          <UserAvatar user={people[3]} openProfile showPresence />
          <UserAvatar user={loading} />
          <UserAvatar user={people[1]} shape="rounded" />
          <UserAvatar user={people[1]} isActive />
          <AvatarStack more={3}>
            {people.slice(0, 3).map((user) => (
              <UserAvatar key={user.displayName} user={user} size="xs" />
            ))}
          </AvatarStack>
        </Row>
        <Row>
          {chats.map((row) => (
            <ChatAvatar key={row.title + row.kind} chat={row} title={row.title} />
          ))}
          <MessageMediaThumb file={create(MediaFileSchema, { id: uuidFromString(idOf(101)) })} />
        </Row>
        <DisplayName user={people[3]} className="max-w-40 font-semibold" />
        <Row className="mt-3">
          <AvatarPicker
            client={client}
            user={people[0]}
            fileId={fileId}
            onFile={setFileId}
            size="2xl"
          />
          <AvatarPicker client={client} title="Studio North" onFile={() => {}} shape="rounded" />
          <AvatarPicker client={client} title="Off" onFile={() => {}} size="lg" disabled />
        </Row>
      </Section>
    </PeerWorldProvider>
  );
}
