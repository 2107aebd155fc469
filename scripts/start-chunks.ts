import { fileURLToPath } from "node:url";
import type { Plugin, Rolldown } from "vite";

const source = fileURLToPath(new URL("../src/", import.meta.url));

/** In the order in which they come. A module that several need is in the first of them. */
const files = ["index", "main", "wire", "signed-in-app", "hub"] as const;

type StartFile = (typeof files)[number];
type Graph = Pick<Rolldown.ChunkingContext, "getModuleInfo">;

/** These modules with all that they import. */
function reach(graph: Graph, files: readonly string[]): Set<string> {
  const found = new Set<string>();
  const add = (id: string) => {
    if (found.has(id)) return;
    found.add(id);
    for (const imported of graph.getModuleInfo(id)?.importedIds ?? []) add(imported);
  };
  for (const file of files) add(source + file);
  return found;
}

/** Icons come out of one file that names them all, so only the code says who draws which. */
function iconsIn(graph: Graph, modules: readonly string[]): string[] {
  const names = modules.flatMap((id) => {
    const code = graph.getModuleInfo(id)?.code ?? "";
    return code.match(/import \{([^}]*)\} from "lucide-react"/)?.[1]?.match(/\w+/g) ?? [];
  });
  return names.map((name) => name.replace(/([a-z])([A-Z\d])/g, "$1-$2").toLowerCase());
}

/** Which of the files each module belongs into. */
function plan(graph: Graph): Map<string, StartFile> {
  const places = new Map<string, StartFile>();
  const put = (modules: Iterable<string>, file: StartFile) => {
    // What libraries they need comes with them. Some hold far more than that.
    for (const id of modules) if (id.startsWith(source) && !places.has(id)) places.set(id, file);
  };
  const putIcons = (folder: string, modules: readonly string[], file: StartFile) => {
    const ofFolder = modules.filter((id) => id.startsWith(source + folder));
    for (const icon of iconsIn(graph, ofFolder)) {
      const id = `/icons/${icon}.mjs`;
      if (!places.has(id)) places.set(id, file);
    }
  };
  const main = reach(graph, ["app/main.tsx"]);
  const app = reach(graph, ["app/signed-in-app.tsx"]);
  const hub = reach(graph, [
    "communities/hub/HubScreen.tsx",
    "communities/hub/activity/ActivityHub.tsx",
    "communities/news/NewsList.tsx",
    "chats/invite/InviteFriendCard.tsx",
  ]);
  put(reach(graph, ["app/entry.ts"]), "index");
  // Telemetry tells why the other files can't be had, so it needs none of them.
  const telemetry = reach(graph, ["telemetry/page/client.ts"]);
  put(
    [...telemetry].filter((id) => main.has(id) || app.has(id)),
    "index",
  );
  put(main, "main");
  // What error reports tell of the app is small, and asked for before anybody has signed in.
  put(reach(graph, ["app/telemetry-states.ts"]), "main");
  // Whoever signs in waits for nothing of the app, and who is signed in for no form.
  const form = [...reach(graph, ["sign-in/screens.ts"])];
  put(
    form.filter((id) => !id.startsWith(`${source}sign-in/`)),
    "main",
  );
  putIcons("sign-in/", form, "main");
  // Whoever opens the link of a call without an account asks the service too, and sees no screen of
  // the app before they join.
  const guest = [...reach(graph, ["calls/guest/GuestCallPage.tsx"])];
  put(
    guest.filter((id) => app.has(id)),
    "wire",
  );
  putIcons("calls/guest/", guest, "wire");
  // A few lines of style aren't worth a file.
  put(
    [...app].filter((id) => id.endsWith(".css")),
    "main",
  );
  put(app, "signed-in-app");
  put(hub, "hub");
  return places;
}

/**
 * Puts what every start needs into a few files. Divided by who else uses a module it would be a
 * hundred, which take longer to ask for and can't be compressed as well.
 */
export function startChunks(): Plugin {
  let places: Map<string, StartFile> | undefined;
  const group = (file: StartFile, index: number): Rolldown.CodeSplittingGroup => ({
    debugName: file,
    name(id, graph) {
      places ??= plan(graph);
      return places.get(id.replace(/^.*\/lucide-react\/.*(?=\/icons\/)/, "")) === file
        ? file
        : null;
    },
    priority: files.length - index,
  });
  return {
    name: "start-chunks",
    apply: "build",
    buildStart: () => {
      places = undefined;
    },
    config: () => {
      const groups = files.map(group);
      return { build: { rolldownOptions: { output: { codeSplitting: { groups } } } } };
    },
    // The browser asks for it together with the page's first code, not when that has run.
    transformIndexHtml: {
      order: "post",
      handler: (_, { bundle = {} }) =>
        Object.values(bundle)
          .filter((file) => file.type === "chunk" && file.name === "main")
          .map(({ fileName }) => ({
            tag: "link",
            attrs: { rel: "modulepreload", crossorigin: true, href: `./${fileName}` },
            injectTo: "head",
          })),
    },
  };
}
