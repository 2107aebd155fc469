import type { Readable } from "@/lib/store/value-store";
import type { OperationTelemetry } from "@/telemetry/operations";
import { TabRole } from "@/wire/phases";
import type { Zones } from "../core/zones";
import type { ZoneRegistry } from "../tabs/action-bridge";
import type { World } from "../world/world";
import { PresenceZone } from "../zones/presence-zone";
import type { SendParams } from "../zones/timeline/sending";
import type { AskMaster } from "./master-duties";
import type { OwnFocus } from "./tab-focus";
import type { TabLinks } from "./tab-links";

type ZonesOfTab = { zones: Zones; world: World; telemetry: OperationTelemetry };

type Operation = (...args: never[]) => unknown;

/** Runs an operation where it belongs: in this tab if it is the master, else in that one. */
export type CallMaster = (zone: string, method: string, args: readonly unknown[]) => unknown;

export function createMasterCall(
  registry: ZoneRegistry,
  role: Readable<TabRole>,
  links: TabLinks | null,
): CallMaster {
  const invoke = async (zone: string, method: string, args: readonly unknown[]) =>
    links?.bridge.invoke(zone, method, [...args]);
  const decided = () =>
    new Promise<void>((resolve) => {
      const stopListening = role.listen(() => {
        stopListening();
        resolve();
      });
    });

  const call: CallMaster = (zone, method, args) => {
    if (role.get() === TabRole.Unknown) return decided().then(() => call(zone, method, args));
    if (role.get() === TabRole.Master) {
      const target = registry[zone] as Record<string, Operation>;
      return target[method]?.(...(args as never[]));
    }
    const result = invoke(zone, method, args);
    // Some operations give nothing to wait for, so nobody would hear of a failure.
    result.catch(() => {});
    return result;
  };
  return call;
}

/**
 * The zones as screens use them, whichever tab does the work. The user's own bots are kept by each
 * tab for itself.
 */
export function proxyZones(
  tab: ZonesOfTab,
  call: CallMaster,
  ask: AskMaster,
  focus: OwnFocus,
): Zones {
  const own = ownOperations(tab, call, ask, focus);
  const proxied = Object.entries(tab.zones).map(([name, zone]) => [
    name,
    name === "bots" ? zone : proxyZone(name, zone, call, own),
  ]);
  return Object.fromEntries(proxied);
}

const proxyZone = (
  name: string,
  zone: object,
  call: CallMaster,
  own: Readonly<Record<string, Operation>>,
) =>
  new Proxy(zone, {
    get(target, method) {
      const member: unknown = Reflect.get(target, method);
      if (typeof member !== "function" || typeof method !== "string") return member;
      return own[`${name}.${method}`] ?? ((...args: unknown[]) => call(name, method, args));
    },
  });

/** What begins in the tab where the user is, whatever its role. */
function ownOperations(
  { zones: { timeline, media }, world, telemetry }: ZonesOfTab,
  call: CallMaster,
  ask: AskMaster,
  focus: OwnFocus,
): Record<string, Operation> {
  const { files } = world.tables;
  const presence = new PresenceZone(focus, telemetry);
  return {
    "timeline.buildSend": timeline.buildSend,
    // This tab's queue shows the message at once, and gives it to the master.
    "timeline.sendWithMedia": timeline.sendWithMedia,
    "timeline.scheduleWithMedia": timeline.scheduleWithMedia,
    "timeline.send": (params: SendParams) =>
      "timelineId" in params.target
        ? timeline.send({ ...params, target: params.target })
        : call("timeline", "send", [params]),
    // The message may still be here, or with the master already.
    "timeline.cancelMedia": (randomId: string) => {
      timeline.cancelMedia(randomId);
      return call("timeline", "cancelMedia", [randomId]);
    },
    // Progress can't be told from tab to tab, and nobody knows how long an upload takes.
    "media.upload": async (...upload: Parameters<typeof media.upload>) => {
      const file = await media.upload(...upload);
      await call("media", "absorbFile", [file]);
      return file;
    },
    // The pictures of the user's bots are known only where they look at them.
    "media.downloadUrl": (...file: Parameters<typeof media.downloadUrl>) =>
      files.has(file[0]) ? media.downloadUrl(...file) : call("media", "downloadUrl", file),
    "chats.show": (chatId: string) => {
      focus.show(chatId);
      return ask("openChat", chatId);
    },
    "chats.hide": (chatId: string) => {
      focus.hide(chatId);
      return ask("closeChat", chatId);
    },
    "presence.setInterest": (...interest: Parameters<typeof presence.setInterest>) =>
      presence.setInterest(...interest),
  };
}
