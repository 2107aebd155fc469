/** The languages in which the service itself speaks: in errors and in mails. */
export type Language = "ru" | "en";

/**
 * Reduces a locale or a whole Accept-Language header to a language of the service. Undefined means
 * "no wish that can be met", which lets a caller go on to its next source.
 */
export const languageOf = (locale: string | undefined): Language | undefined => {
  // Only the part before the first separator counts: "en-US" gives "en", and
  // "ru-RU,ru;q=0.9,en;q=0.8" gives "ru". With "de-DE,en;q=0.9" the result is "de", and the
  // English further on isn't looked at.
  const language = locale?.toLowerCase().split(/[-_,;]/)[0];
  // An empty string ends here as undefined too, just like a missing locale.
  return language === "ru" || language === "en" ? language : undefined;
};

/** Every error with its HTTP status. Screens show the sentences as they are. */
const errors = {
  invalid_request: [
    400,
    "Запрос не удалось прочитать. Обновите страницу и попробуйте ещё раз.",
    "The request could not be read. Reload the page and try again.",
  ],
  too_long: [
    400,
    "То, что вы ввели, слишком длинное. Сократите и попробуйте ещё раз.",
    "What you entered is too long. Shorten it and try again.",
  ],
  invalid_email: [400, "Проверьте адрес почты.", "Check the email address."],
  invalid_grant: [
    400,
    "Сеанс недействителен. Войдите снова.",
    "Your session is not valid. Sign in again.",
  ],
  token_revoked: [400, "Сеанс завершён. Войдите снова.", "Your session has ended. Sign in again."],
  // Nothing but a bad access token may answer 401: the client gets a new one and asks again.
  invalid_token: [401, "Сеанс завершён. Войдите снова.", "Your session has ended. Sign in again."],
  step_up_required: [403, "Подтвердите, что это вы.", "Confirm that it's you."],
  not_found: [404, "Не найдено.", "Not found."],
  flow_not_found: [404, "Начните сначала.", "Please start over."],
  used_link: [
    410,
    "Эта ссылка больше не действует. Проверьте события в настройках безопасности.",
    "This link is no longer good. Have a look at the events in the security settings.",
  ],
  method_not_offered: [
    422,
    "Этот способ входа недоступен. Выберите другой.",
    "This way to sign in is not available. Choose another one.",
  ],
  invalid_credentials: [422, "Неверный логин или пароль.", "Wrong sign-in details."],
  invalid_password: [422, "Неверный пароль.", "Wrong password."],
  invalid_code: [
    422,
    "Код неверный или устарел. Проверьте его или запросите новый.",
    "The code is wrong or out of date. Check it or ask for a new one.",
  ],
  weak_password: [
    422,
    "Пароль должен быть не короче 8 символов.",
    "The password must have at least 8 characters.",
  ],
  invalid_passkey: [
    422,
    "Не удалось сохранить ключ доступа. Попробуйте ещё раз.",
    "The passkey could not be saved. Try again.",
  ],
  invalid_phone: [
    422,
    "Проверьте номер телефона: он начинается с «+» и кода страны.",
    "Check the phone number: it begins with “+” and the code of the country.",
  ],
  phone_taken: [422, "Этот телефон уже занят.", "This phone number is already in use."],
  email_taken: [422, "Этот адрес почты уже занят.", "This email address is already in use."],
  invite_quota_exceeded: [422, "Все приглашения использованы.", "You have used all your invites."],
  step_changed: [
    422,
    "Этот шаг уже пройден. Продолжите с текущего.",
    "This step is already done. Go on with the current one.",
  ],
  registration_closed: [422, "Регистрация закрыта.", "Registration is closed."],
  invite_required: [
    422,
    "Для регистрации нужен код приглашения.",
    "You need an invite code to register.",
  ],
  invite_invalid: [
    422,
    "Код приглашения неверен, использован или выдан на другой адрес.",
    "The invite code is wrong, used or issued for another email address.",
  ],
  resend_too_early: [
    429,
    "Новый код можно запросить чуть позже.",
    "You can ask for a new code in a moment.",
  ],
  too_many_attempts: [
    429,
    "Слишком много попыток. Попробуйте через несколько минут.",
    "Too many attempts. Try again in a few minutes.",
  ],
  wait_for_support: [
    429,
    "Вы уже много написали. Дождитесь ответа поддержки.",
    "You have written a lot already. Wait for an answer from support.",
  ],
  busy: [
    429,
    "Сейчас входит слишком много людей. Попробуйте ещё раз чуть позже.",
    "Too many people are signing in right now. Try again in a moment.",
  ],
  server_error: [
    500,
    "Что-то пошло не так. Попробуйте ещё раз.",
    "Something went wrong. Try again.",
  ],
  not_implemented: [501, "Пока недоступно.", "Not available yet."],
} as const satisfies Record<string, readonly [status: number, ru: string, en: string]>;

/**
 * Taken from the keys of the table, so a new entry there is a new code at once, and a misspelt
 * code doesn't compile. `satisfies` checks the shape of the entries without widening the keys to
 * plain strings.
 */
export type ErrorCode = keyof typeof errors;

/** The code that clients know, where one code stands for things to be said in different words. */
export const sentCode = (code: ErrorCode): string =>
  code === "used_link" ? "invalid_token" : code;

/**
 * The position in the entry picks the language: 0 is the status, 1 Russian, 2 English. So
 * `invalid_email` in English gives "Check the email address." Whoever reorders the tuple has to
 * change this index and the constructor of `IdentityError` with it.
 */
export const errorText = (code: ErrorCode, language: Language): string =>
  errors[code][language === "ru" ? 1 : 2];

/**
 * `details` goes into the JSON body of the answer, `retryAfterSeconds` into its `retry-after`
 * header.
 */
type Extras = { details?: Record<string, unknown>; retryAfterSeconds?: number };

/** A request that is turned down. Thrown inside a transaction it undoes the work; returned, not. */
export class IdentityError extends Error {
  /**
   * A fixed name, so that a log tells these errors from plain ones.
   */
  override readonly name = "IdentityError";
  /**
   * Derived from the code and never passed in, so one code can't be sent with two different
   * statuses.
   */
  readonly status: number;
  /**
   * Left undefined when there is nothing to add; JSON then drops the field from the answer.
   */
  readonly details: Extras["details"];
  /**
   * Undefined means that no header is sent, while 0 is a value and is sent.
   */
  readonly retryAfterSeconds: Extras["retryAfterSeconds"];

  /**
   * The second argument may be left out, as most errors need only their code. The sentence for
   * people isn't chosen here, because the language is known only when the answer is written.
   */
  constructor(
    readonly code: ErrorCode,
    { details, retryAfterSeconds }: Extras = {},
  ) {
    // The message is the bare code: it serves logs, and the person gets the text from `errorText`.
    super(code);
    // Looked up by the inner code, before `sentCode` replaces it. So `used_link` is answered with
    // 410 and its own sentence, though the client reads the code `invalid_token`.
    this.status = errors[code][0];
    this.details = details;
    this.retryAfterSeconds = retryAfterSeconds;
  }
}
