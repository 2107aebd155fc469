import type { DeviceService } from "@proto/ulmera/v1/rpc/device_pb";
import type { Handlers } from "../core/methods";
import { invalid } from "../core/refusals";

const providers = new Set(["fcm", "apns", "webpush"]);
const LONGEST = 4096;

/** No notification leaves this machine: whoever names a place for them only hears whether it is one. */
export const deviceMethods: Handlers<typeof DeviceService> = {
  setPushToken(_, { provider, token }) {
    if (!providers.has(provider)) throw invalid("no such provider");
    if (token.length > LONGEST) throw invalid(`a token has up to ${LONGEST} characters`);
    return {};
  },
};
