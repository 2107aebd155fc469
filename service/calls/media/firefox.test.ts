import { AddTrackRequest, SessionDescription, TrackSource, TrackType } from "@livekit/protocol";
import { afterAll, beforeAll, expect, test } from "vitest";
import { makeCommunity } from "../../chats/test-tools";
import { startTestService, type TestService } from "../../testing";
import { openPeer } from "./peer";
import { withNamedSizes } from "./sections";
import { TestPage } from "./test-page";

/* Offers of Firefox name each track anew, and number the sizes of a picture. */

const common = [
  "c=IN IP4 0.0.0.0",
  "a=ice-ufrag:5fa9e6d1",
  "a=ice-pwd:6bd8ac1ddc0c2c0f6ba8e7f3a4f19a5e",
  "a=setup:actpass",
  "a=rtcp-mux",
];
const voice = [
  "m=audio 9 UDP/TLS/RTP/SAVPF 109",
  ...common,
  "a=mid:0",
  "a=msid:{stream-1} {sender-1}",
  "a=sendonly",
  "a=rtpmap:109 opus/48000/2",
  "a=ssrc:301 cname:{page}",
];
const camera = (direction: string) => [
  "m=video 9 UDP/TLS/RTP/SAVPF 120",
  ...common,
  "a=mid:1",
  "a=msid:{stream-2} {sender-2}",
  `a=${direction}`,
  "a=extmap:4 urn:ietf:params:rtp-hdrext:sdes:rtp-stream-id",
  "a=rtpmap:120 VP8/90000",
  ...[311, 312, 313].map((ssrc) => `a=ssrc:${ssrc} cname:{page}`),
  ...["q", "h", "f"].map((size) => `a=rid:${size} send`),
  "a=simulcast:send q;h;f",
];
const offerOf = (...sections: string[][]): string =>
  [
    "v=0",
    "o=- 1 0 IN IP4 0.0.0.0",
    "s=-",
    "t=0 0",
    `a=fingerprint:sha-256 ${Array(32).fill("AB").join(":")}`,
    `a=group:BUNDLE ${sections.map((_, index) => index).join(" ")}`,
    ...sections.flat(),
    "",
  ].join("\r\n");

let service: TestService;
beforeAll(async () => {
  service = await startTestService();
});
afterAll(() => service.stop());

test("what somebody sends from Firefox counts as sent until it ends", async () => {
  const anna = await service.createUser({ name: "Anna" });
  const { callId, id: chatId } = await makeCommunity(service, anna);
  const page = await TestPage.open(await service.as(anna).call.joinCall({ callId }));
  const shown = async () => {
    const [entry] = (await service.as(anna).sync.getChatState({ chatId })).callParticipants;
    return entry && { isMuted: entry.isMuted, isVideoOn: entry.isVideoOn };
  };
  const announce = (cid: string, type: TrackType, source: TrackSource) =>
    ({ case: "addTrack", value: new AddTrackRequest({ cid, type, source }) }) as const;
  const offer = (sdp: string) =>
    page.say({ case: "offer", value: new SessionDescription({ type: "offer", sdp }) });

  await page.say(
    announce("{camera}", TrackType.VIDEO, TrackSource.CAMERA),
    announce("{voice}", TrackType.AUDIO, TrackSource.MICROPHONE),
  );
  await offer(offerOf(voice, camera("sendonly")));
  await expect.poll(shown).toEqual({ isMuted: false, isVideoOn: true });
  await offer(offerOf(voice, camera("inactive")));
  await expect.poll(shown).toEqual({ isMuted: false, isVideoOn: false });
  page.close();

  // Switched on while the line was lost, it is announced only after the page has offered it.
  const later = await TestPage.open(await service.as(anna).call.joinCall({ callId }));
  await expect.poll(shown).toEqual({ isMuted: true, isVideoOn: false });
  const offered = new SessionDescription({
    type: "offer",
    sdp: offerOf(voice, camera("sendonly")),
  });
  await later.say({ case: "offer", value: offered });
  while (!later.news.includes("answer")) await later.say();
  await later.say(announce("{camera}", TrackType.VIDEO, TrackSource.CAMERA));
  await expect.poll(shown).toEqual({ isMuted: true, isVideoOn: true });
  later.close();
});

test("a picture from Firefox comes in its sizes alone", async () => {
  const peer = openPeer("127.0.0.1", () => {});
  const sdp = withNamedSizes(offerOf(camera("sendonly")).replace("a=mid:1", "a=mid:0"));
  await peer.setRemoteDescription({ type: "offer", sdp });
  const [section] = peer.getTransceivers();
  expect(section?.receiver.tracks.map(({ rid }) => rid)).toEqual(["q", "h", "f"]);
  await peer.close();
});
