/*
 * Checks how `canvasToFile` settles the name and type of a saved picture, and that it rejects when
 * encoding gives no blob, with a stub in place of a real canvas.
 */
import { expect, test, vi } from "vitest";
import { canvasToFile } from "./render";

function canvas(blob: Blob | null): HTMLCanvasElement {
  // The JPEG path calls both methods before encoding; the fill style and composite mode it sets
  // just become properties of this object.
  const context = { resetTransform: vi.fn(), fillRect: vi.fn() };
  const toBlob = (done: BlobCallback) => done(blob);
  return { getContext: () => context, toBlob } as unknown as HTMLCanvasElement;
}

test.each([
  ["Photo.PNG", "image/png", "Photo.PNG", "image/png"],
  ["photo.jpeg", "image/jpeg", "photo.jpg", "image/jpeg"],
  ["photo.JPG", "image/jpeg", "photo.JPG", "image/jpeg"],
  ["a.b.webp", "image/webp", "a.b.jpg", "image/jpeg"],
  ["scan", "", "scan.jpg", "image/jpeg"],
])("%s of type %s is saved as %s", async (name, type, savedName, savedType) => {
  const file = await canvasToFile(canvas(new Blob(["x"])), name, type);
  expect([file.name, file.type]).toEqual([savedName, savedType]);
});

test("a canvas that yields nothing is a failure, not an empty picture", async () => {
  await expect(canvasToFile(canvas(null), "a.png", "image/png")).rejects.toThrow("Canvas is empty");
});
