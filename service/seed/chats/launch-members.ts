/*
 * Queues the whole membership history of the launch group: creation, invitations, roles, links,
 * joins, removals and a last request. Roles and link secrets come into being while the story runs,
 * so they are kept in two shared objects that early steps fill and later steps read. The times are
 * fitted to the messages told elsewhere, so that people speak while they are members. The talk and
 * the roles object are returned at once, before any role in it is set.
 */
import { ChatKind, ChatPermission, JoinPolicy } from "@proto/ulmera/v1/domain/chat_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import { idOf, idText } from "../../core/ids";
import type { Person } from "../cast";
import { refOf, Talk } from "../talk";
import type { World } from "../world";

const { PIN_MESSAGES, MANAGE_MESSAGES, MANAGE_INVITES, KICK, BAN } = ChatPermission;

export type LaunchRoles = { moderator?: Uuid; design?: Uuid; sound?: Uuid };

/** «Запуск осенью»: how the group came about, who came, who left, and who had to leave. */
export function openLaunch({ story, cast, stock }: World): { talk: Talk; roles: LaunchRoles } {
  const { anna, oleg, emily, marina, ilya, vera, denis, pavel, maks, leo } = cast;
  const { day } = story;
  // Returned empty and filled on day 24 at 10:30. Callers must keep the object and read its fields
  // inside a later step; a copy taken early would hold undefined.
  const roles: LaunchRoles = {};
  const links = { once: "", brief: "", open: "" };

  const talk = new Talk(story, day(24, "10:02"), async () => {
    // Turns the ids into the request's form and leaves out any that give nothing.
    const inviteUserIds = [anna, marina].flatMap(({ id }) => idOf(id) ?? []);
    const request = { kind: ChatKind.GROUP, title: "Прогулки", inviteUserIds };
    return (await oleg.call.chat.createChat(request)).chat;
  });
  // A function, not a constant, so that the chat id is read when a step runs.
  const about = (person: Person) => ({ chatId: talk.chatId, userId: idOf(person.id) });
  // Looks for the invitation in the person's own state, since the one who invited them does not
  // pass it on. Ids are compared as text because two id objects with equal content are still
  // different objects.
  const accept = async ({ call }: Person) => {
    const { myInvites } = await call.sync.getUserState({});
    const mine = myInvites.find(
      ({ kind }) => kind.case === "chatInvite" && idText(kind.value.chatId) === idText(talk.chatId),
    );
    await call.invite.acceptInvite({ inviteId: mine?.id });
  };
  const newLink = async (fields: { usageLimit?: number; expiresAtMs?: bigint }) => {
    const { invite } = await anna.call.invite.createChatLink({ chatId: talk.chatId, ...fields });
    return invite?.kind.case === "chatLink" ? invite.kind.value.secret : "";
  };
  // Takes the link's name, not its secret: the steps are queued before the secrets exist, and the
  // lookup happens at the time of use.
  const follow = ({ call }: Person, link: keyof typeof links) =>
    call.invite.useChatLink({ secret: links[link] });

  story.at(day(24, "10:06"), () => accept(anna));
  story.at(day(24, "10:11"), () => accept(marina));
  // Has to come before the title change at 10:22 and the roles at 10:30, which Anna makes as the
  // owner.
  story.at(day(24, "10:20"), () =>
    oleg.call.chat.transferOwnership({ chatId: talk.chatId, toUserId: idOf(anna.id) }),
  );
  story.at(day(24, "10:22"), () =>
    anna.call.chat.updateChat({ chatId: talk.chatId, title: "Запуск осенью" }),
  );
  story.at(day(24, "10:23"), () =>
    anna.call.chat.updateChat({
      chatId: talk.chatId,
      about: "Всё о первой вечерней прогулке. Решения здесь, подробности в ветках",
      avatarFile: refOf(stock.chats.launch),
    }),
  );
  // Roles first, then who gets them, then links, each awaited so that the ids are there for the
  // next call. `sound` is given to nobody until Vera comes.
  story.at(day(24, "10:30"), async () => {
    const { chat } = anna.call;
    const addRole = async (name: string, color: number, permissions: ChatPermission[] = []) => {
      const request = { chatId: talk.chatId, name, color, mentionable: true, permissions };
      return (await chat.upsertRole(request)).role?.id;
    };
    // Oleg has just given up ownership. These rights are what he holds when he later deletes a
    // message, kicks Leo and bans Maks.
    const rights = [PIN_MESSAGES, MANAGE_MESSAGES, MANAGE_INVITES, KICK, BAN];
    roles.moderator = await addRole("Модератор", 5, rights);
    roles.design = await addRole("Дизайн", 11);
    roles.sound = await addRole("Звук", 3);
    const give = (person: Person, role: Uuid | undefined) =>
      chat.assignRoles({ ...about(person), roleIds: role ? [role] : [] });
    await give(oleg, roles.moderator);
    await give(marina, roles.design);
    // `once` allows one use, which Ilya takes on day 23. `brief` ends on day 10 at 12:00, after
    // Pavel, Leo and Maks have used it on days 23, 15 and 14.
    links.once = await newLink({ usageLimit: 1 });
    links.brief = await newLink({ expiresAtMs: BigInt(day(10, "12:00")) });
  });

  story.at(day(23, "09:40"), () => follow(ilya, "once"));
  story.at(day(23, "11:15"), () => follow(pavel, "brief"));
  story.at(day(15, "16:03"), () => follow(leo, "brief"));
  story.at(day(15, "16:20"), () => oleg.call.chat.kickParticipant(about(leo)));
  story.at(day(14, "20:50"), () => follow(maks, "brief"));
  story.at(day(14, "21:06"), () => oleg.call.chat.banParticipant(about(maks)));
  // From here on following a link leads to a request, which is why Vera needs accepting while Ilya
  // and Pavel did not.
  story.at(day(13, "09:30"), () =>
    anna.call.chat.updateChat({ chatId: talk.chatId, joinPolicy: JoinPolicy.REQUEST }),
  );
  story.at(day(13, "18:30"), () => pavel.call.chat.leaveChat({ chatId: talk.chatId }));
  // Made twenty minutes before Vera follows it; an earlier use would find no secret.
  story.at(day(12, "11:00"), async () => {
    links.open = await newLink({});
  });
  story.at(day(12, "11:20"), () => follow(vera, "open"));
  // Takes the first join request in the chat. At this time it is Vera's, as Denis comes much
  // later. She is accepted and given her role eight minutes before her first message.
  story.at(day(12, "11:42"), async () => {
    const { invites } = await anna.call.sync.getChatState({ chatId: talk.chatId });
    const request = invites.find(({ kind }) => kind.case === "chatJoinRequest");
    await anna.call.invite.acceptInvite({ inviteId: request?.id });
    const roleIds = roles.sound ? [roles.sound] : [];
    await anna.call.chat.assignRoles({ ...about(vera), roleIds });
  });
  story.at(day(11, "14:00"), () => anna.call.invite.inviteUser(about(emily)));
  story.at(day(11, "14:25"), () => accept(emily));
  // No step here answers this request, so it is left waiting.
  story.at(story.ago(95), () => follow(denis, "open"));
  return { talk, roles };
}
