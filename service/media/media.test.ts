import { createHash, randomBytes } from "node:crypto";
import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import sharp from "sharp";
import { afterAll, beforeAll, expect, test } from "vitest";
import { dayMs, hourMs } from "@/lib/durations";
import { idText } from "../core/ids";
import { startTestService, type TestService, type TestUser } from "../testing";

let service: TestService;
let anna: TestUser;
beforeAll(async () => {
  service = await startTestService();
  anna = await service.createUser({ name: "Anna" });
});
afterAll(() => service.stop());

const media = (user = anna) => service.as(user).media;
// A connection for each part: none is left over from before a restart.
const put = (url: string, body: Uint8Array<ArrayBuffer>) =>
  fetch(url, { method: "PUT", body, headers: { connection: "close" } });

const refusal = (scope: string) => ({ domain: { detail: { case: scope } } });

type Described = { fileName: string; mime: string; sha256?: Uint8Array };

async function begin(content: Uint8Array<ArrayBuffer>, described: Described) {
  const { outcome } = await media().initUpload({ ...described, size: BigInt(content.length) });
  if (outcome.case !== "upload") throw new Error(`${outcome.case} in place of an upload`);
  const { uploadId, partSize } = outcome.value;
  const partUrl = async (partNumber: number) =>
    (await media().getUploadPartURL({ uploadId, partNumber })).url;
  const sendPart = async (partNumber: number) => {
    const start = (partNumber - 1) * partSize;
    const response = await put(
      await partUrl(partNumber),
      content.subarray(start, start + partSize),
    );
    return { partNumber, etag: response.headers.get("etag") ?? "" };
  };
  return { uploadId, partSize, partUrl, sendPart, count: Math.ceil(content.length / partSize) };
}

async function upload(content: Uint8Array<ArrayBuffer>, described: Described): Promise<MediaFile> {
  const { uploadId, sendPart, count } = await begin(content, described);
  const parts = [];
  for (let part = 1; part <= count; part++) parts.push(await sendPart(part));
  const { file } = await media().completeUpload({ uploadId, parts });
  return file as MediaFile;
}

async function urlOf({ id: fileId, accessToken }: MediaFile, kind = "original") {
  return (await media().getDownloadURL({ fileId, accessToken, kind })).url;
}

test("a large file goes up in parts, lives through a restart, and comes down whole and by range", async () => {
  const content = randomBytes(20_000_000);
  const { uploadId, sendPart, count } = await begin(content, {
    fileName: "Отчёт 'осень'.bin",
    mime: "application/x-report",
  });
  const parts = [await sendPart(1), await sendPart(2)];
  await service.restart();
  for (let part = 3; part <= count; part++) parts.push(await sendPart(part));
  parts[0] = await sendPart(1); // Repeated, as after a lost answer.
  const { file } = await media().completeUpload({ uploadId, parts });
  const url = await urlOf(file as MediaFile);

  const whole = await fetch(url);
  expect(whole.headers.get("content-length")).toBe("20000000");
  expect(whole.headers.get("content-type")).toBe("application/x-report");
  const name = whole.headers.get("content-disposition")?.split("''")[1] ?? "";
  expect(decodeURIComponent(name)).toBe("Отчёт 'осень'.bin");
  expect(content.equals(new Uint8Array(await whole.arrayBuffer()))).toBe(true);

  const range = await fetch(url, { headers: { range: "bytes=5242870-5242889" } });
  expect(range.status).toBe(206);
  expect(range.headers.get("content-range")).toBe("bytes 5242870-5242889/20000000");
  const middle = Buffer.from(await range.arrayBuffer());
  expect(middle.equals(content.subarray(5242870, 5242890))).toBe(true);
});

test("an upload is complete only with all its parts, each as long as it must be", async () => {
  const content = randomBytes(5242880 + 10);
  const { uploadId, partUrl, sendPart } = await begin(content, { fileName: "a", mime: "" });
  const first = await sendPart(1);
  const complete = (parts: { partNumber: number; etag: string }[]) =>
    media().completeUpload({ uploadId, parts });
  const refused = (error: unknown) => expect(error).toMatchObject(refusal("media"));
  await complete([first]).catch(refused);
  expect((await put(await partUrl(2), randomBytes(11))).status).toBe(400);
  await complete([first, { partNumber: 2, etag: "" }]).catch(refused);
  const second = await sendPart(2);
  await complete([first, { ...second, etag: "x" }]).catch(refused);
  const stranger = await service.createUser({ name: "Oleg" });
  await service
    .as(stranger)
    .media.completeUpload({ uploadId, parts: [first, second] })
    .catch(refused);
  expect.assertions(6);
  expect((await complete([first, second])).file?.size).toBe(BigInt(content.length));
});

test("a complete file stays as it is, whoever still sends parts", async () => {
  const content = randomBytes(300_000);
  const { uploadId, sendPart, partUrl } = await begin(content, { fileName: "a", mime: "" });
  const url = await partUrl(1);
  const part = await sendPart(1);
  service.media({ slow: 100 });
  const late = put(url, randomBytes(300_000)).catch(() => null);
  const isStored = () =>
    service.engine.database.one("SELECT part FROM upload_parts WHERE upload = ?", idText(uploadId));
  await expect.poll(isStored).toBeUndefined();
  // What was sent again and isn't whole yet doesn't count.
  await expect(media().completeUpload({ uploadId, parts: [part] })).rejects.toMatchObject(
    refusal("media"),
  );
  service.media({ slow: 0 });
  const again = await sendPart(1);
  const { file } = await media().completeUpload({ uploadId, parts: [again] });
  const tooLate = await put(url, randomBytes(300_000));
  await late;
  expect(tooLate.status).toBe(404);
  const stored = await (await fetch(await urlOf(file as MediaFile))).arrayBuffer();
  expect(content.equals(new Uint8Array(stored))).toBe(true);
});

test("an upload ends when it is given up or left alone for a day", async () => {
  const start = () => begin(randomBytes(10), { fileName: "a", mime: "" });
  const [abandoned, forgotten] = [await start(), await start()];
  await abandoned.sendPart(1);
  await media().abortUpload({ uploadId: abandoned.uploadId });
  await expect(abandoned.partUrl(1)).rejects.toMatchObject(refusal("media"));
  await forgotten.sendPart(1);
  service.clock.advance(dayMs);
  await expect(forgotten.partUrl(1)).rejects.toMatchObject(refusal("media"));
});

test("pictures and videos get smaller versions, a broken picture stays a file", async () => {
  const picture = await sharp({
    create: { width: 2000, height: 1000, channels: 3, background: "teal" },
  })
    .png()
    .toBuffer();
  const photo = await upload(picture, { fileName: "photo.png", mime: "image/png" });
  expect(photo.variants).toMatchObject([
    { kind: "preview", width: 1280, height: 640 },
    { kind: "thumb_m", width: 320, height: 160 },
  ]);
  const inline = photo.variants[0]?.inlineBytes ?? new Uint8Array();
  expect(inline.length).toBeLessThanOrEqual(1024);
  expect((await sharp(inline).metadata()).format).toBe("jpeg");
  const preview = await fetch(await urlOf(photo, "preview"));
  const { width, height } = await sharp(await preview.arrayBuffer()).metadata();
  expect([width, height]).toEqual([1280, 640]);

  const film = await upload(randomBytes(100), { fileName: "film.mp4", mime: "video/mp4" });
  expect(film.variants.map(({ kind }) => kind)).toEqual(["preview", "thumb_m"]);
  const broken = await upload(randomBytes(100), { fileName: "x.jpg", mime: "image/jpeg" });
  expect(broken.variants).toEqual([]);
  await expect(urlOf(broken, "preview")).rejects.toMatchObject(refusal("notFound"));
});

test("an address works for its file and its hour only", async () => {
  const page = await upload(Buffer.from("<script>1</script>"), {
    fileName: "a",
    mime: "text/html",
  });
  const empty = await upload(new Uint8Array(), { fileName: "empty", mime: "text/plain" });
  const url = await urlOf(page);
  const answer = await fetch(url, { method: "HEAD" });
  expect(answer.headers.get("content-security-policy")).toBe("sandbox");
  const other = new URL(await urlOf(empty));
  expect((await (await fetch(other)).arrayBuffer()).byteLength).toBe(0);
  const forged = new URL(url);
  forged.pathname = other.pathname;
  expect((await fetch(forged)).status).toBe(403);
  const guess = urlOf({ ...page, accessToken: randomBytes(32) });
  await expect(guess).rejects.toMatchObject(refusal("notFound"));
  service.clock.advance(hourMs);
  expect((await fetch(url)).status).toBe(403);
});

test("a test slows transfers down, refuses parts and lets addresses expire", async () => {
  const content = randomBytes(200_000);
  const { partUrl } = await begin(content, { fileName: "a", mime: "" });
  const url = await partUrl(1);
  service.media({ failParts: 1, slow: 20 });
  expect((await put(url, content)).status).toBe(403);
  const started = Date.now();
  expect((await put(url, content)).status).toBe(200);
  expect(Date.now() - started).toBeGreaterThan(40);
  service.media({ slow: 0, expireUrls: true });
  expect((await put(url, content)).status).toBe(403);
});

test("content that its owner has stored is known by its hash, and a false hash is refused", async () => {
  const content = randomBytes(1000);
  const sha256 = createHash("sha256").update(content).digest();
  const described = { fileName: "a.bin", mime: "", sha256 };
  const file = await upload(content, described);
  const again = () => media().initUpload({ ...described, size: 1000n });
  expect((await again()).outcome).toMatchObject({ case: "existing", value: { id: file.id } });
  const stranger = await service.createUser({ name: "Oleg" });
  const guessed = await media(stranger).initUpload({ ...described, size: 1000n });
  expect(guessed.outcome.case).toBe("upload");
  const lie = upload(randomBytes(999), described);
  await expect(lie).rejects.toMatchObject(refusal("media"));
});
