import type { Room } from "livekit-client";

/**
 * The library waits for the next message of its socket even when that is closed, and a browser keeps
 * whoever waits for a stream: the whole room, after every call. Here the wait ends with the socket.
 */
export function endReadingWithSocket({ engine: { client } }: Room): void {
  const readOn = client.startReadingLoop.bind(client);
  client.startReadingLoop = (reader, firstMessage) => {
    const end = () => void reader.cancel().catch(() => {}); // One that has failed waits for nothing.
    client.ws?.closed.then(end, end);
    return readOn(reader, firstMessage);
  };
}
