import { create } from "@bufbuild/protobuf";
import { type FileRef, FileRefSchema } from "@proto/ulmera/v1/domain/media_pb";
import { NIL_UUID, uuidFromString, uuidToString } from "@/schema/ids";
import type { World } from "../world/world";

/** What a request names a file with: the service asks to see the access token each time. */
export const fileRefOf = ({ tables }: World, fileId: string): FileRef =>
  create(FileRefSchema, {
    fileId: uuidFromString(fileId),
    accessToken: tables.files.get(fileId)?.accessToken,
  });

/** A file in a patch: absent keeps the current one, null clears it. */
export function optionalFileRef(
  world: World,
  fileId: string | null | undefined,
): FileRef | undefined {
  return fileId === undefined ? undefined : fileRefOf(world, fileId ?? NIL_UUID);
}

/** The references with the access tokens that are known by now. */
export const refreshFileRefs = (world: World, refs: readonly FileRef[]): FileRef[] =>
  refs.map((ref) => {
    const fileId = uuidToString(ref.fileId);
    return fileId === null ? ref : fileRefOf(world, fileId);
  });
