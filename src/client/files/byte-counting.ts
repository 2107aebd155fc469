type Bytes = Uint8Array<ArrayBuffer>;

/** Tells after each piece how many bytes have passed. */
export const countBytes = (onBytes: (received: number) => void): TransformStream<Bytes, Bytes> => {
  let received = 0;
  return new TransformStream({
    transform(piece, controller) {
      received += piece.length;
      onBytes(received);
      controller.enqueue(piece);
    },
  });
};

/** The body as a blob of the response's type, counted as it comes. */
export async function readWithProgress(
  response: Response,
  onBytes: (received: number) => void,
): Promise<Blob> {
  if (!response.body) return response.blob();
  const { headers } = response;
  return new Response(response.body.pipeThrough(countBytes(onBytes)), { headers }).blob();
}

/** 0 when the service doesn't say. */
export const contentLength = ({ headers }: Response): number =>
  Number(headers.get("content-length")) || 0;
