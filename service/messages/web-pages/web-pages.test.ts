import { createServer, type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import { create } from "@bufbuild/protobuf";
import { MediaFileSchema } from "@proto/ulmera/v1/domain/media_pb";
import { afterEach, expect, test } from "vitest";
import { randomUuid } from "@/wire/ids";
import { idOf } from "../../core/ids";
import type { Shelf } from "../../media/shelf";
import { decodePage, readPageFacts } from "./page-facts";
import { fetchFromWeb, isPublicAddress } from "./public-web";
import { WebPages } from "./web-pages";

const servers: ReturnType<typeof createServer>[] = [];
afterEach(() => {
  for (const server of servers.splice(0)) server.close();
});

/** A site of this machine; the tests allow its address and no other. */
async function site(answer: RequestListener): Promise<{ url: string; port: number }> {
  const server = createServer(answer);
  servers.push(server);
  await new Promise<void>((resolve) => server.listen(0, resolve));
  const { port } = server.address() as AddressInfo;
  return { url: `http://127.0.0.1:${port}/`, port };
}
const get = (url: string) =>
  fetchFromWeb(url, new AbortController().signal, (address) => address === "127.0.0.1");

test("redirects are followed, but not out of bounds, and not for ever", async () => {
  const asked: string[] = [];
  const { url, port } = await site(({ url: path = "" }, response) => {
    asked.push(path);
    const targets: Record<string, string> = {
      "/moved": "/page",
      "/inside": `http://127.0.0.2:${port}/secret`,
      "/file": "file:///etc/passwd",
      "/circle": "/circle",
    };
    const location = targets[path];
    if (location) response.writeHead(302, { location });
    response.end("here");
  });
  expect((await get(`${url}moved`))?.bytes.toString()).toBe("here");
  await expect(get(`${url}inside`)).rejects.toThrow("out of bounds");
  await expect(get(`${url}file`)).rejects.toThrow("not a web address");
  expect(await get(`${url}circle`)).toBeNull();
  expect(asked).not.toContain("/secret");
});

test("of an endless page only the beginning is read", async () => {
  const { url } = await site((_, response) => {
    const more = () => {
      while (!response.destroyed && response.write(Buffer.alloc(100_000, 32)));
    };
    response.on("drain", more);
    more();
  });
  const found = await get(url);
  expect(found).toMatchObject({ isWhole: false, bytes: { length: 1024 * 1024 } });
});

test.each([
  ["8.8.8.8", true],
  ["2606:4700::1111", true],
  ["10.1.2.3", false],
  ["172.31.0.1", false],
  ["169.254.169.254", false],
  ["100.100.0.1", false],
  ["0.0.0.0", false],
  ["::1", false],
  ["fd00::1", false],
  ["fe80::1", false],
  ["::ffff:8.8.8.8", false],
  ["64:ff9b::a00:1", false],
])("%s belongs to the public web: %s", (address, isPublic) => {
  expect(isPublicAddress(address)).toBe(isPublic);
});

test("a page describes itself in its head", () => {
  const html = `<!doctype html><TITLE>Other</TITLE>
    <meta content='Caf&eacute; &amp; &#1052;&#x438;r &lt;b&gt;' property="og:title">
    <meta name=description content="Two
      lines">
    <meta property="og:site_name" content="Site"/><meta property="og:type" content="video.movie">`;
  expect(readPageFacts(html)).toEqual({
    title: "Caf&eacute; & Миr <b>",
    description: "Two lines",
    siteName: "Site",
    type: "video",
    photo: "",
  });
});

test("a card shows the page's picture, and a linked picture is its own card", async () => {
  const web: Record<string, [type: string, content: string]> = {
    "https://a.example/post": [
      "text/html",
      '<meta property="og:image" content="/p.png"><title>A</title>',
    ],
    "https://a.example/p.png": ["image/png", "picture"],
    "https://a.example/doc": ["application/pdf", "%PDF"],
  };
  const stored: string[] = [];
  const shelf: Pick<Shelf, "store"> = {
    store: async (_, bytes) => {
      stored.push(Buffer.from(bytes).toString());
      return create(MediaFileSchema, { id: idOf(randomUuid()), variants: [{ kind: "preview" }] });
    },
  };
  const pages = new WebPages(shelf, async (url) => {
    const [type = "", content = ""] = web[url] ?? [];
    return type ? { type, bytes: Buffer.from(content), isWhole: true } : null;
  });
  const read = (path: string) =>
    pages.read(`https://a.example/${path}`, new AbortController().signal);
  expect(await read("post")).toMatchObject({ title: "A", photoFileId: {} });
  expect(await read("p.png")).toMatchObject({ type: "photo", photoFileId: {} });
  expect(stored).toEqual(["picture", "picture"]);
  expect(await read("doc")).toEqual({});
  expect(await read("gone")).toEqual({});
});

test("a page is read in the charset that it names", () => {
  const bytes = Buffer.concat([
    Buffer.from('<meta charset="windows-1251"><title>'),
    Buffer.from([0xcf, 0xe8, 0xf0, 0xee, 0xe3]),
    Buffer.from("</title>"),
  ]);
  expect(readPageFacts(decodePage(bytes, "text/html")).title).toBe("Пирог");
  expect(decodePage(Buffer.from("Пирог"), "text/html; charset=none")).toBe("Пирог");
});

test("a hostile page costs no more than its length", () => {
  const started = performance.now();
  for (const piece of ["<meta ", "<title", "<meta a=", '<meta "x', "&#1"]) {
    readPageFacts(piece.repeat(1_000_000 / piece.length));
  }
  expect(performance.now() - started).toBeLessThan(2000);
});
