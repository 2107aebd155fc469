/**
 * Keeps the wording of the documents in Russian and English and flattens it into one read-only
 * list. `flatMap` turns each source entry into two rows, Russian first and then English, so three
 * documents give six rows. The rows of one document share key and version and differ in locale,
 * title and body.
 */
export type ConsentDocument = {
  /**
   * The same in both languages, so it takes key and locale together to pick one row.
   */
  key: string;
  /**
   * One value is set for the whole list, so raising it there raises it for each document in both
   * languages.
   */
  version: string;
  locale: "ru" | "en";
  title: string;
  body: string;
  /**
   * True for each row of the list below.
   */
  required: boolean;
};

/**
 * An entry needs both `ru` and `en`, since the list is built from the two. Blank lines inside the
 * template strings are part of the text and separate its paragraphs.
 */
const documents = [
  {
    key: "terms",
    ru: {
      title: "Условия использования",
      body: `Эта служба работает на одном компьютере. Она нужна, чтобы пользоваться Ulmera локально и проверять её.

Учётная запись и всё, что вы пишете, лежат в каталоге данных этой службы. Тот, кто её запустил, может прочитать и удалить эти данные.

Служба предоставляется как есть, без гарантий.`,
    },
    en: {
      title: "Terms of use",
      body: `This service runs on a single computer, for using Ulmera locally and for testing it.

Your account and everything you write lie in the data directory of this service. Whoever runs it can read and delete them.

The service comes as it is, without any warranty.`,
    },
  },
  {
    key: "acceptable_use",
    ru: {
      title: "Правила общения",
      body: `Не рассылайте спам, не выдавайте себя за других и не публикуйте чужие личные данные.

Уважайте решения владельцев и модераторов групп.`,
    },
    en: {
      title: "Rules of conduct",
      body: `Do not send spam, do not pretend to be somebody else and do not publish other people's personal data.

Respect the decisions of owners and moderators of groups.`,
    },
  },
  {
    key: "privacy",
    ru: {
      title: "Положение о личных данных",
      body: `Служба хранит адрес почты, хеш пароля, профиль, сообщения и файлы, а также время, адрес и браузер каждого сеанса.

Эти данные не покидают компьютер, на котором она запущена. Письма и SMS не отправляются: они остаются в её почтовом ящике.`,
    },
    en: {
      title: "Privacy notice",
      body: `The service keeps your email address, a hash of your password, your profile, messages and files, and the time, address and browser of each session.

None of this leaves the computer on which it runs. Mail and SMS are not sent: they stay in its mailbox.`,
    },
  },
];

/** What a new user has to accept, in both languages. */
export const consentDocuments: readonly ConsentDocument[] = documents.flatMap(({ key, ru, en }) =>
  (
    [
      ["ru", ru],
      ["en", en],
    ] as const
  ).map(([locale, text]) => ({
    key,
    version: "1",
    locale,
    ...text,
    required: true,
  })),
);
