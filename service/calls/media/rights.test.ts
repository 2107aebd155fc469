import {
  AddTrackRequest,
  SessionDescription,
  type SignalRequest,
  TrackSource,
  TrackType,
  UpdateParticipantMetadata,
} from "@livekit/protocol";
import { CallGrant } from "@proto/ulmera/v1/domain/call_pb";
import { afterAll, beforeAll, expect, test } from "vitest";
import { makeCommunity } from "../../chats/test-tools";
import { startTestService, type TestService } from "../../testing";
import { MessageLimit } from "./limits";
import { mayPublish } from "./rights";
import { TestPage } from "./test-page";

let service: TestService;
beforeAll(async () => {
  service = await startTestService();
});
afterAll(() => service.stop());

const { AUDIO, VIDEO } = TrackType;
const { MICROPHONE, CAMERA, SCREEN_SHARE, SCREEN_SHARE_AUDIO } = TrackSource;

test.each([
  [CallGrant.SPEAK, MICROPHONE, AUDIO, "", true],
  [CallGrant.VIDEO, MICROPHONE, AUDIO, "", false],
  [CallGrant.VIDEO, CAMERA, VIDEO, "", true],
  [CallGrant.VIDEO, CAMERA, AUDIO, "", false],
  [CallGrant.SPEAK, MICROPHONE, VIDEO, "", false],
  [CallGrant.SHARE_SCREEN, SCREEN_SHARE, AUDIO, "", false],
  [CallGrant.SHARE_SCREEN, SCREEN_SHARE_AUDIO, AUDIO, "", true],
  [CallGrant.USE_SOUNDS, SCREEN_SHARE_AUDIO, AUDIO, "", false],
  [CallGrant.USE_SOUNDS, SCREEN_SHARE_AUDIO, AUDIO, "audioeffect:🥁:Drum", true],
  [CallGrant.USE_SOUNDS, SCREEN_SHARE_AUDIO, AUDIO, "audioeffect:voice", false],
])("the right %i lets source %i send type %i named '%s': %s", (grant, source, type, name, may) => {
  expect(mayPublish([grant], { source, type, name })).toBe(may);
});

test("a page that asks for far too much is refused, and holds up nobody", async () => {
  const [anna, oleg] = [
    await service.createUser({ name: "Anna" }),
    await service.createUser({ name: "Oleg" }),
  ];
  const { callId } = await makeCommunity(service, anna, [oleg]);
  const enter = async (user: typeof anna) =>
    TestPage.open(await service.as(user).call.joinCall({ callId }));
  const [page, other] = [await enter(anna), await enter(oleg)];
  const describe = (attributes: Record<string, string>): SignalRequest["message"] => ({
    case: "updateMetadata",
    value: new UpdateParticipantMetadata({ name: "Anna", attributes }),
  });
  const tracks = Array.from({ length: 500 }, (_, index) => ({
    case: "addTrack" as const,
    value: new AddTrackRequest({ cid: `${index}`, source: MICROPHONE, type: AUDIO }),
  }));
  other.news.length = 0;
  await page.say(...tracks);
  await expect.poll(() => page.people.get(anna.id)?.tracks.length).toBe(16);

  const icon = "x".repeat(100_000);
  await page.say(describe({ "appAudio.icon": icon }), describe({ more: icon }));
  await page.say(...tracks.map((_, index) => describe({ [`key${index}`]: "1" })));
  const shown = () => other.people.get(anna.id)?.attributes ?? {};
  await expect.poll(() => Object.keys(shown()).length).toBe(32);
  expect(shown()).toMatchObject({ "appAudio.icon": icon });
  // They hear of the result, not of each step.
  expect(other.news.length).toBeLessThan(50);

  const sections = Array.from({ length: 3000 }, (_, mid) => {
    return `m=audio 9 UDP/TLS/RTP/SAVPF 111\r\na=mid:${mid}\r\na=rtpmap:111 opus/48000/2\r\n`;
  });
  const sdp = `v=0\r\no=- 1 2 IN IP4 127.0.0.1\r\ns=-\r\nt=0 0\r\n${sections.join("")}`;
  const value = new SessionDescription({ type: "offer", sdp });
  void page.say({ case: "offer", value });
  await expect.poll(() => page.reason).toBe("STATE_MISMATCH");
  page.close();
  other.close();
});

test("others get no more messages of one person at one time than a tile shows", () => {
  const limit = new MessageLimit();
  const passed = (now: number) =>
    Array.from({ length: 1500 }, () => limit.take(now)).filter(Boolean).length;
  expect([passed(0), passed(3000), passed(5000)]).toEqual([20, 0, 20]);
});
