/*
 * Builds the Mail objects for codes, invites, a changed address, incidents and support answers.
 * Each function picks its wording by language, adds the recipient and returns the object; none of
 * them sends anything. A link travels in a field of its own and isn't repeated in the text, while
 * a code stands in both.
 */
import type { Language } from "./errors";
import type { Mail } from "./mailbox";

type Words = { subject: string; text: string };

/**
 * The words of both languages are built before one is picked. Record makes a forgotten language a
 * type error.
 */
const inLanguage = (language: Language, words: Record<Language, Words>): Words => words[language];

/** A code for a step of signing in, of registering, or of changing the address. */
export function codeMail(
  language: Language,
  to: Pick<Mail, "to" | "channel">,
  code: string,
  link?: string,
): Mail {
  const words = inLanguage(language, {
    ru: {
      subject: "Код подтверждения Ulmera",
      text: `Ваш код: ${code}. Он действует 30 минут. Если вы его не запрашивали, ничего делать не нужно.`,
    },
    en: {
      subject: "Your Ulmera code",
      text: `Your code: ${code}. It is good for 30 minutes. If you did not ask for it, there is nothing to do.`,
    },
  });
  // `to` brings the address and the channel together, so the same words serve email and SMS.
  // Without a link the field is undefined.
  return { ...to, ...words, code, link };
}

export function inviteMail(language: Language, to: string, inviter: string, link: string): Mail {
  const words = inLanguage(language, {
    ru: {
      subject: `${inviter} приглашает вас в Ulmera`,
      text: "Откройте ссылку, чтобы зарегистрироваться.",
    },
    en: {
      subject: `${inviter} invites you to Ulmera`,
      text: "Open the link to sign up.",
    },
  });
  return { to, channel: "email", ...words, link };
}

/** Tells the former address that it no longer belongs to the account. */
export function emailChangedMail(language: Language, to: string, newEmail: string): Mail {
  const words = inLanguage(language, {
    ru: {
      subject: "Адрес почты изменён",
      text: `Ваша учётная запись Ulmera теперь связана с адресом ${newEmail}.`,
    },
    en: {
      subject: "Your email address was changed",
      text: `Your Ulmera account now uses the address ${newEmail}.`,
    },
  });
  return { to, channel: "email", ...words };
}

/** Tells of something that looks like somebody else's doing; the link lets the person look at it. */
export function incidentMail(language: Language, to: string, reason: string, link: string): Mail {
  // `reason` goes in untranslated and in front of a full stop, so it has to come in the same
  // language and without a closing mark.
  const words = inLanguage(language, {
    ru: {
      subject: "Это были вы?",
      text: `${reason}. Если это были не вы, откройте ссылку: она поможет защитить аккаунт.`,
    },
    en: {
      subject: "Was this you?",
      text: `${reason}. If it wasn't you, open the link: it helps you protect your account.`,
    },
  });
  return { to, channel: "email", ...words, link };
}

export function supportMail(language: Language, to: string, text: string, link: string): Mail {
  // Only the subject depends on the language; the text goes out as it was given.
  const subject = { ru: "Ответ поддержки Ulmera", en: "An answer from Ulmera support" }[language];
  return { to, channel: "email", subject, text, link };
}
