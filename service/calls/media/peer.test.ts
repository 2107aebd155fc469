import { expect, test } from "vitest";
import { findNewWay, openPeer } from "./peer";

test("whoever asks for a new way, as after a lost line, gets answers on it", async () => {
  const [page, service] = [openPeer("127.0.0.1", () => {}), openPeer("127.0.0.1", () => {})];
  const heard: unknown[] = [];
  page.createDataChannel("talk").onMessage.subscribe((message) => heard.push(message));
  const agree = async (options?: { iceRestart: boolean }) => {
    const offer = await page.setLocalDescription(await page.createOffer(options));
    await service.setRemoteDescription(offer);
    const answer = await service.setLocalDescription(await service.createAnswer());
    findNewWay(service);
    await page.setRemoteDescription(answer);
    findNewWay(page);
  };
  const opened = service.onDataChannel.asPromise();
  await agree();
  const [channel] = await opened;
  for (const word of ["one", "two"]) {
    await agree({ iceRestart: true });
    channel.send(word);
    await expect.poll(() => heard.at(-1), { timeout: 10_000 }).toBe(word);
  }
  await Promise.all([page.close(), service.close()]);
});
