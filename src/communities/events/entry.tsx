/*
 * Runs the agenda sync and, when the client's work ends, forgets the chat events; it loads none
 * itself.
 */
import type { ClientWork } from "@/client/work/client-work";
import { startAgendaSync } from "@/derived/events/agenda";
import { forgetChatEvents } from "@/derived/events/chat-events";
import type { Brings } from "@/shell/brings";

const keepChatEvents: ClientWork = () => forgetChatEvents;

export const brings: Brings = { work: [startAgendaSync, keepChatEvents] };
