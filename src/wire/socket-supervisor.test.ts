/*
 * Checks when sockets are really dialled, given up and replaced, with a real transport and
 * supervisor over fake sockets and a fake clock. The transport asks the supervisor for a socket
 * whenever it lost one, and the tests open, silence or drop the fake ones behind it. Time starts
 * at 0 and moves only through `pass` or a set system time, so that the expected dial times are
 * exact sums. The later tests reach through the transport to the watch on an open line, which
 * gives up a line that stays silent.
 */
import { Kind } from "@proto/wsproto/transport/v1/transport_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { hourMs } from "@/lib/durations";
import { DialPhase } from "./phases";
import { SocketSupervisor } from "./socket-supervisor";
import { StatusCode } from "./status-error";
import { FakeSocket } from "./testing/fake-socket";
import { WsTransport } from "./ws-transport";

beforeEach(() => {
  vi.useFakeTimers({ now: 0 });
  // Pins the spread of the waits to its lower bound, half of the doubled delay: 1500 ms becomes
  // 750, and 3000 becomes 1500.
  vi.spyOn(Math, "random").mockReturnValue(0);
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** A transport that asks the supervisor for its sockets, and the real ones that were dialled. */
function supervise() {
  const dialled: FakeSocket[] = [];
  const supervisor = new SocketSupervisor({
    createSocket: () => {
      dialled.push(new FakeSocket());
      return dialled.at(-1) as FakeSocket;
    },
  });
  const transport = new WsTransport("ws://service", {
    createSocket: (url) => supervisor.createSocket(url),
    reconnect: true,
    backoff: { initialMs: 1, maxMs: 1 },
  });
  // Sockets dialled so far, the phase, and the epoch time of the next dial, compared as one value.
  const state = () => [dialled.length, supervisor.phase.get(), supervisor.nextRetryAt.get()];
  return { supervisor, transport, dialled, state };
}

/**
 * The async variant also lets promise callbacks run between timers; `pass(0)` runs what is due
 * now, such as the transport's request for the next socket.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

test("nothing is dialled until enabled; a short connection is followed by a wait, a long one not", async () => {
  const { supervisor, dialled, state } = supervise();
  await pass(60_000);
  expect(state()).toEqual([0, DialPhase.Idle, null]);
  supervisor.enable();
  // The second call must change nothing; otherwise it could start a second dial.
  supervisor.enable();
  expect(state()).toEqual([1, DialPhase.Dialing, null]);

  dialled[0]?.open();
  await pass(9_000);
  dialled[0]?.drop();
  // The drop alone leaves the phase as it was. Only the transport's new request, which `pass(0)`
  // lets through, starts the wait.
  expect(state()).toEqual([1, DialPhase.Connected, null]);
  await pass(0);
  expect(state()).toEqual([1, DialPhase.Waiting, 69_000 + 750]);
  await pass(750);
  expect(state()).toEqual([2, DialPhase.Dialing, null]);

  dialled[1]?.open();
  // Exactly 10 s open counts as stable, so the count of dials starts again at 0 and the next dial
  // has no delay.
  await pass(10_000);
  dialled[1]?.drop();
  await pass(0);
  expect(state()).toEqual([3, DialPhase.Dialing, null]);
});

test("a dial that hangs is given up after 10 s; a hurried one doesn't shorten the next wait", async () => {
  const { supervisor, state } = supervise();
  supervisor.enable();
  await pass(9_999);
  expect(state()).toEqual([1, DialPhase.Dialing, null]);
  await pass(2);
  // The dial is aborted at 10,000, the transport asks anew at 10,001, and the wait of 750 ms
  // counts from there.
  expect(state()).toEqual([1, DialPhase.Waiting, 10_001 + 750]);
  supervisor.retryNow();
  // By now the phase is dialing, so this second call does nothing.
  supervisor.retryNow();
  expect(state()).toEqual([2, DialPhase.Dialing, null]);
  await pass(10_001);
  // Dialled at 10,001, aborted at 20,001, asked anew at 20,002. It was the second dial, so the
  // wait is half of 3000 ms.
  expect(state()).toEqual([2, DialPhase.Waiting, 20_002 + 1_500]);
});

test("once disabled, a wait ends and a connection isn't replaced", async () => {
  const waiting = supervise();
  waiting.supervisor.enable();
  waiting.dialled[0]?.drop();
  await pass(0);
  waiting.supervisor.disable();
  expect(waiting.state()).toEqual([1, DialPhase.Idle, null]);

  const connected = supervise();
  connected.supervisor.enable();
  connected.dialled[0]?.open();
  connected.supervisor.disable();
  expect(connected.state()).toEqual([1, DialPhase.Connected, null]);
  // The transport still asks for a new socket after this drop, but the disabled supervisor only
  // goes to idle.
  connected.dialled[0]?.drop();
  await pass(60_000);
  expect([waiting.state(), connected.state()]).toEqual([
    [1, DialPhase.Idle, null],
    [1, DialPhase.Idle, null],
  ]);
});

test("the late close of a socket that was given up leaves its successor alone", async () => {
  const { supervisor, transport, dialled } = supervise();
  supervisor.enable();
  transport.close();
  supervisor.createSocket("ws://service");
  supervisor.retryNow();
  // If this close reached the supervisor as that of the current socket, it would clear the time
  // limit of the second dial, which then would not be aborted after 10 s.
  dialled[0]?.drop();
  await pass(10_000);
  expect(dialled.map(({ closedWith }) => closedWith)).toEqual([1000, 1000]);
});

/** A line that answers each question, until its `onFrame` is another one. */
function openAnswering(line: FakeSocket): void {
  // Set before the opening, so that frames sent while the line opens are answered too. Even
  // Unimplemented counts as an answer, for any end of the call shows that the line works.
  line.onFrame = ({ streamId, kind }) => {
    if (kind === Kind.OPEN) line.end(streamId, StatusCode.Unimplemented);
  };
  line.open();
}

test("a line that died in a sleep is replaced, one that only was quiet is kept", async () => {
  const { supervisor, dialled } = supervise();
  supervisor.enable();
  const [line] = dialled as [FakeSocket];
  openAnswering(line);
  await pass(300_000);
  // Moves the clock without firing timers, as a sleeping machine does.
  vi.setSystemTime(Date.now() + hourMs);
  await pass(60_000);
  expect(dialled).toHaveLength(1);

  // From here on the line swallows everything, and the same jump of the clock must now lead to a
  // new dial within 10 s.
  line.onFrame = () => {};
  vi.setSystemTime(Date.now() + hourMs);
  await pass(10_000);
  expect(dialled).toHaveLength(2);
  expect(line.closedWith).toBe(1000);
});

test("a quiet line to a service that answers no questions is kept", async () => {
  const { supervisor, dialled } = supervise();
  supervisor.enable();
  // Nothing answers here, as `onFrame` does nothing by default. Silence alone must not condemn a
  // line before the service has ever answered a question.
  dialled[0]?.open();
  await pass(10_000);
  dialled[0]?.drop();
  await pass(0);
  dialled[1]?.open();
  await pass(300_000);
  vi.setSystemTime(Date.now() + hourMs);
  await pass(60_000);
  // One question for each line, opened and closed.
  expect(dialled.map(({ sent }) => sent.length)).toEqual([2, 2]);
});

test("a line that dies right after its opening is replaced", async () => {
  const { supervisor, dialled } = supervise();
  supervisor.enable();
  const [first] = dialled as [FakeSocket];
  openAnswering(first);
  await pass(0);
  first.onFrame = () => {};
  await pass(45_000);
  expect([first.closedWith, dialled.length]).toEqual([1000, 2]);
  // The next one doesn't even answer the first question. By now the service is known to do so.
  dialled[1]?.open();
  await pass(50_000);
  expect(dialled[1]?.closedWith).toBe(1000);
});

test("whoever waits for an answer doesn't wait long for a line that died", async () => {
  const { supervisor, transport, dialled } = supervise();
  supervisor.enable();
  const [line] = dialled as [FakeSocket];
  openAnswering(line);
  await pass(10_000);
  line.onFrame = () => {};
  // A call that waits for its answer shortens the patience with a silent line.
  transport.openStream("/send");
  await pass(14_000);
  expect([line.closedWith, dialled.length]).toEqual([1000, 2]);
});

test("a line whose answers come late is taken for a dead one only once", async () => {
  const { supervisor, transport, dialled } = supervise();
  supervisor.enable();
  let opened = 0;
  for (let second = 0; second < 400; second++) {
    // Takes just the sockets dialled since the last round, the replacement among them, and opens
    // them with the same slow answers.
    for (const line of dialled.slice(opened)) {
      line.onFrame = ({ streamId, kind }) => {
        if (kind === Kind.OPEN) setTimeout(() => line.end(streamId), 14_000);
      };
      line.open();
      opened++;
    }
    // Calls start 22 s apart and are answered after 14 s, so each is over before the next one
    // begins.
    if (second % 22 === 0) transport.openStream("/send");
    await pass(1000);
  }
  // The first line is given up for its slowness; its successor, equally slow, must survive the
  // rest of the 400 s.
  expect(dialled).toHaveLength(2);
});
