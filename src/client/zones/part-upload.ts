/** Puts a piece of a file to its address and answers the tag that the file store gives it. */
export type PutPart = (
  url: string,
  part: Blob,
  onProgress: (sentBytes: number) => void,
) => Promise<string>;

const failure = (reason: number | "network") => new Error(`part upload failed: ${reason}`);
const isSuccess = (status: number) => status >= 200 && status < 300;

/** Only a page's own kind of request tells how much of the body has left. */
export const uploadPart: PutPart = (url, part, onProgress) =>
  typeof XMLHttpRequest === "undefined"
    ? putByFetch(url, part)
    : putWithProgress(url, part, onProgress);

async function putByFetch(url: string, part: Blob): Promise<string> {
  const response = await fetch(url, { method: "PUT", body: part }).catch(() => {
    throw failure("network");
  });
  if (!isSuccess(response.status)) throw failure(response.status);
  return response.headers.get("etag") ?? "";
}

const putWithProgress: PutPart = (url, part, onProgress) =>
  new Promise((resolve, reject) => {
    const request = new XMLHttpRequest();
    request.upload.onprogress = ({ lengthComputable, loaded }) => {
      if (lengthComputable) onProgress(loaded);
    };
    request.onload = () => {
      if (isSuccess(request.status)) resolve(request.getResponseHeader("etag") ?? "");
      else reject(failure(request.status));
    };
    request.onerror = () => reject(failure("network"));
    // Without it Firefox reads every answer as XML, and complains of the empty one.
    request.responseType = "text";
    request.open("PUT", url);
    request.send(part);
  });
