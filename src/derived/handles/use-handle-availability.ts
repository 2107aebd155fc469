import { useEffect, useMemo, useState } from "react";
import { ulmera } from "@/client/current-client";
import { HANDLE_PATTERN, normalizeHandle } from "./handle-rules";
import { type HandleCheck, handleVerdictStatus } from "./handle-verdicts";

const TYPING_PAUSE_MS = 400;

type Question = { handle: string; chatId?: string | null; forNewChat: boolean };

async function askService({ handle, chatId, forNewChat }: Question): Promise<HandleCheck> {
  try {
    const { verdict, untilMs } = await ulmera().users.checkHandle(handle, chatId, forNewChat);
    return { status: handleVerdictStatus(verdict), untilMs };
  } catch {
    // The operation reports its failure itself.
    return { status: "unknown", untilMs: null };
  }
}

/**
 * Whether the handle being typed can be had: by the user, by the given chat, or by a chat to come.
 * Nobody is asked about a malformed handle or the `current` one.
 */
export function useHandleAvailability(
  typed: string,
  current?: string | null,
  chatId?: string | null,
  forNewChat = false,
): HandleCheck {
  const handle = normalizeHandle(typed);
  const isAsked = HANDLE_PATTERN.test(handle) && handle !== current;
  // A new object for every change: an answer belongs to the very question that it was given to.
  const question = useMemo<Question | null>(
    () => (isAsked ? { handle, chatId, forNewChat } : null),
    [isAsked, handle, chatId, forNewChat],
  );
  const [answer, setAnswer] = useState<{ question: Question; check: HandleCheck } | null>(null);

  useEffect(() => {
    if (!question) return;
    let isCurrent = true;
    const timer = setTimeout(async () => {
      const check = await askService(question);
      if (isCurrent) setAnswer({ question, check });
    }, TYPING_PAUSE_MS);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [question]);

  if (!question) return { status: "idle", untilMs: null };
  return answer?.question === question ? answer.check : { status: "checking", untilMs: null };
}
