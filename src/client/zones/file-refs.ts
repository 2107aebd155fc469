import { create } from "@bufbuild/protobuf";
import { type FileRef, FileRefSchema } from "@proto/ulmera/v1/domain/media_pb";
import { NIL_UUID, uuidFromString, uuidToString } from "@/schema/ids";
import type { World } from "../world/world";
import { patchField } from "./patch-field";

/** What a request names a file with: the service asks to see the access token each time. */
export const fileRefOf = ({ tables }: World, fileId: string): FileRef =>
  create(FileRefSchema, {
    fileId: uuidFromString(fileId),
    accessToken: tables.files.get(fileId)?.accessToken,
  });

/** A file in a patch: absent keeps the current one, null clears it. */
export const optionalFileRef = (
  world: World,
  fileId: string | null | undefined,
): FileRef | undefined => patchField(fileId, NIL_UUID, (id) => fileRefOf(world, id));

/** The references with the access tokens that are known by now; else they keep their own. */
export const refreshFileRefs = (world: World, refs: readonly FileRef[]): FileRef[] =>
  refs.map((ref) => {
    const fileId = uuidToString(ref.fileId);
    const known = fileId === null ? ref : fileRefOf(world, fileId);
    return known.accessToken.length > 0 ? known : ref;
  });
