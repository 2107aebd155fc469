/*
 * Puts files into the service by the same steps a client takes: announce the upload, send the
 * bytes to a given address, then complete it with the part's tag. What comes back is the pair that
 * a message needs to name the file.
 */
import type { MessageInitShape } from "@bufbuild/protobuf";
import type { FileRef } from "@proto/ulmera/v1/domain/media_pb";
import type { InitUploadRequestSchema } from "@proto/ulmera/v1/rpc/media_pb";
import sharp from "sharp";
import type { TestService, TestUser } from "../../service/testing";

/** Stores a small file for somebody, to be named in their messages. */
export async function storeFile(
  service: TestService,
  user: TestUser,
  body: Buffer<ArrayBuffer>,
  described: MessageInitShape<typeof InitUploadRequestSchema>,
): Promise<Pick<FileRef, "fileId" | "accessToken">> {
  const { media } = service.as(user);
  const { outcome } = await media.initUpload({ ...described, size: BigInt(body.length) });
  // The service may answer with another outcome, which has no upload id to go on with.
  if (outcome.case !== "upload") throw new Error(`${outcome.case} in place of an upload`);
  const { uploadId } = outcome.value;
  // The whole body goes as one part, so files must be small enough for that.
  const { url } = await media.getUploadPartURL({ uploadId, partNumber: 1 });
  const stored = await fetch(url, { method: "PUT", body });
  const parts = [{ partNumber: 1, etag: stored.headers.get("etag") ?? "" }];
  const { file } = await media.completeUpload({ uploadId, parts });
  return { fileId: file?.id, accessToken: file?.accessToken ?? new Uint8Array() };
}

/** A photo of one colour. */
export async function storePhoto(
  service: TestService,
  user: TestUser,
  { width, height }: { width: number; height: number },
  background: string,
) {
  const create = { width, height, background, channels: 3 } as const;
  // The copy gives the bytes an `ArrayBuffer` of their own, the type that `storeFile` asks for.
  const bytes = Buffer.from(await sharp({ create }).jpeg().toBuffer());
  const image = { width, height };
  return storeFile(service, user, bytes, { fileName: "photo.jpg", mime: "image/jpeg", image });
}
