import type { MessageInitShape } from "@bufbuild/protobuf";
import {
  ButtonStyle,
  type Message_ComponentRowSchema,
  type Message_ReplyKeyboardSchema,
} from "@proto/ulmera/v1/domain/timeline_pb";
import type { Language } from "../identity/errors";

/** What the bot says, and the controls beneath. */
export type Saying = {
  text: string;
  components?: MessageInitShape<typeof Message_ComponentRowSchema>[];
  replyKeyboard?: MessageInitShape<typeof Message_ReplyKeyboardSchema>;
};

/** What becomes of a press: the message says something else, or a few words appear for a moment. */
export type Reaction = Saying | { toast: string };

const DARK = "🌑";
const LIT = "💡";
const LAMPS = 3;

const words = {
  ru: {
    name: "Фонарщик",
    bio: "Зажигаю фонари и советую, куда свернуть",
    hello:
      "Добрый вечер! Я слежу за фонарями на прогулке. Кнопки внизу подскажут, о чём меня спросить.",
    lost: "Я понимаю только в фонарях и маршрутах. Выберите кнопку внизу.",
    lamps: "Фонари",
    route: "Куда пойти",
    weather: "Погода",
    lampsText: (lamps: string) =>
      `${lamps}\nФонари на набережной. Нажмите на номер, чтобы зажечь или погасить.`,
    off: "Погасить все",
    routeText: "Куда свернём сегодня?",
    choose: "Маршрут",
    routes: {
      quay: ["Набережная", "Набережная: 40 минут и два моста"],
      yards: ["Дворы", "Дворы: 25 минут и одиннадцать кошек"],
      roofs: ["Вид на крыши", "Крыши: 15 минут, но всё в гору"],
    },
    weatherText: "К вечеру ясно. Фонари видно за два квартала.",
    commands: {
      lamps: "Зажечь и погасить фонари",
      route: "Выбрать маршрут",
      weather: "Узнать погоду",
    },
  },
  en: {
    name: "Lamplighter",
    bio: "I light the lamps and know where to turn",
    hello:
      "Good evening! I look after the lamps along the walk. The buttons below say what to ask me.",
    lost: "I only know about lamps and routes. Pick a button below.",
    lamps: "Lamps",
    route: "Where to go",
    weather: "Weather",
    lampsText: (lamps: string) =>
      `${lamps}\nThe lamps by the river. Press a number to light one or put it out.`,
    off: "Put all out",
    routeText: "Where shall we turn tonight?",
    choose: "Route",
    routes: {
      quay: ["The quay", "The quay: 40 minutes and two bridges"],
      yards: ["The yards", "The yards: 25 minutes and eleven cats"],
      roofs: ["Over the roofs", "The roofs: 15 minutes, all of them uphill"],
    },
    weatherText: "Clear towards evening. You can see the lamps from two blocks away.",
    commands: {
      lamps: "Light the lamps and put them out",
      route: "Choose a route",
      weather: "Ask about the weather",
    },
  },
} as const;

type Topic = keyof (typeof words)["en"]["commands"];

export const introduction = (language: Language) => {
  const { name, bio, commands } = words[language];
  const listed = Object.entries(commands).map(([command, description]) => ({
    name: command,
    description,
  }));
  return { displayName: name, bio, commands: listed };
};

function keyboard(language: Language): Saying["replyKeyboard"] {
  const { lamps, route, weather } = words[language];
  return { rows: [{ buttons: [lamps, route] }, { buttons: [weather] }] };
}

function showLamps(language: Language, lit: readonly boolean[]): Saying {
  const { lampsText, off } = words[language];
  const buttons = lit.map((isLit, index) => ({
    id: `lamp${index}`,
    kind: {
      case: "button" as const,
      value: {
        label: String(index + 1),
        style: isLit ? ButtonStyle.PRIMARY : ButtonStyle.SECONDARY,
      },
    },
  }));
  const all = { label: off, style: ButtonStyle.DANGER };
  return {
    text: lampsText(lit.map((isLit) => (isLit ? LIT : DARK)).join(" ")),
    components: [
      { components: buttons },
      { components: [{ id: "off", kind: { case: "button", value: all } }] },
    ],
  };
}

function tellAbout(topic: Topic, language: Language): Saying {
  const { routeText, choose, routes, weatherText } = words[language];
  switch (topic) {
    case "lamps":
      return showLamps(language, [false, true, false]);
    case "route": {
      const options = Object.entries(routes).map(([value, [label]]) => ({ value, label }));
      const select = { options, placeholder: choose };
      return {
        text: routeText,
        components: [{ components: [{ id: "route", kind: { case: "select", value: select } }] }],
      };
    }
    case "weather":
      return { text: weatherText };
  }
}

/** What somebody asks by a command or a button's label, which may be in the other language. */
function questionOf(text: string, language: Language): { topic: Topic; language: Language } | null {
  const asked = text.trim();
  const command = asked.match(/^\/(\w+)/)?.[1];
  const topics = Object.keys(words.en.commands) as Topic[];
  for (const topic of topics) {
    if (topic === command) return { topic, language };
    const spoken = ([language, "ru", "en"] as const).find((one) => words[one][topic] === asked);
    if (spoken) return { topic, language: spoken };
  }
  return null;
}

/** What the bot answers. In company it speaks only when it's called by a command. */
export function answerTo(text: string, language: Language, isAlone: boolean): Saying | null {
  if (!isAlone && !text.startsWith("/")) return null;
  const question = questionOf(text, language);
  if (question) return tellAbout(question.topic, question.language);
  if (!isAlone) return null;
  const { hello, lost } = words[language];
  const isGreeting = /^(\/start|привет|здравствуй|добр|hi\b|hello|good)/i.test(text.trim());
  return { text: isGreeting ? hello : lost, replyKeyboard: keyboard(language) };
}

/** What a press does. The lamps are as the message shows them. */
export function reactTo(
  { componentId, value = "" }: { componentId: string; value?: string },
  text: string,
): Reaction | null {
  const language = /[а-я]/i.test(text) ? "ru" : "en";
  if (componentId === "route") {
    const routes: Record<string, readonly [string, string]> = words[language].routes;
    const [, toast] = routes[value] ?? [];
    return toast ? { toast } : null;
  }
  const lit = [...text].filter((sign) => sign === LIT || sign === DARK).map((sign) => sign === LIT);
  if (lit.length !== LAMPS) return null;
  if (componentId === "off")
    return showLamps(
      language,
      lit.map(() => false),
    );
  const pressed = Number(componentId.replace("lamp", ""));
  return showLamps(
    language,
    lit.map((isLit, index) => (index === pressed ? !isLit : isLit)),
  );
}
