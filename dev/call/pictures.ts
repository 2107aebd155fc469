/*
 * Makes the media that a made-up room sends: cameras and screens are drawn on a canvas and
 * captured as video tracks, and whatever else is asked for is a silent audio track. A drawing gets
 * the seconds since its own start, so its movement doesn't depend on the frame rate.
 */
import type { MediaParticipant, TrackSource } from "@/media/media-room";
import { MadeUpMedia } from "@/media/testing/made-up-room";

/**
 * Wall, shirt, hair and skin, in the order in which `person` takes them apart.
 */
const people = [
  ["#3d4a78", "#8a4f63", "#4a2b25", "#e9c1a3"],
  ["#5d4f57", "#3b6070", "#231c1c", "#dba887"],
  ["#334a52", "#7c4636", "#5b3a26", "#d79f7d"],
  ["#6b6a55", "#c5a147", "#17100f", "#8c5a3c"],
  ["#43523f", "#2f5f4b", "#1c1c1e", "#d8a683"],
  ["#54515f", "#c9cdd8", "#c79b56", "#edc6aa"],
] as const;

type Draw = (pen: CanvasRenderingContext2D, seconds: number) => void;

function circle(pen: CanvasRenderingContext2D, x: number, y: number, radius: number, fill: string) {
  pen.fillStyle = fill;
  pen.beginPath();
  pen.arc(x, y, radius, 0, 2 * Math.PI);
  pen.fill();
}

/** Somebody in front of a wall, who nods. */
function person(index: number): Draw {
  const [wall, shirt, hair, skin] = people[index % people.length] ?? people[0];
  return (pen, seconds) => {
    // The head moves up to 4 pixels either way, about once in 3.1 seconds. The index shifts the
    // phase, so that people don't nod in step.
    const nod = 4 * Math.sin(seconds * 2 + index);
    pen.fillStyle = wall;
    pen.fillRect(0, 0, 640, 360);
    circle(pen, 120, 90, 70, "#ffffff2b");
    circle(pen, 320, 390, 150, shirt);
    circle(pen, 320, 150 + nod, 72, hair);
    circle(pen, 320, 172 + nod, 58, skin);
    circle(pen, 300, 168 + nod, 5, "#2b2323");
    circle(pen, 340, 168 + nod, 5, "#2b2323");
  };
}

/** A page with lines, and a clock that runs. */
const screen: Draw = (pen, seconds) => {
  pen.fillStyle = "#dde0e6";
  pen.fillRect(0, 0, 640, 360);
  pen.fillStyle = "#fff";
  pen.fillRect(150, 28, 340, 332);
  pen.fillStyle = "#b4b8c4";
  // Nine lines, 24 pixels apart from 110 to 302. Their widths repeat as 268, 237 and 206, like the
  // uneven ends of a text.
  for (let line = 0; line < 9; line++) pen.fillRect(186, 110 + 24 * line, 268 - 31 * (line % 3), 8);
  pen.fillStyle = "#2b2f3c";
  pen.font = "bold 28px sans-serif";
  pen.fillText(seconds.toFixed(1), 186, 84);
};

function film(draw: Draw, framesPerSecond: number): MediaStreamTrack {
  const canvas = document.createElement("canvas");
  [canvas.width, canvas.height] = [640, 360];
  const pen = canvas.getContext("2d") as CanvasRenderingContext2D;
  const start = performance.now();
  const drawNow = () => draw(pen, (performance.now() - start) / 1000);
  // Drawn once before the capture, so the stream doesn't begin with an empty canvas.
  drawNow();
  const track = canvas.captureStream(framesPerSecond).getVideoTracks()[0] as MediaStreamTrack;
  // The timer looks at the track and ends itself once that has been stopped, so a camera that is
  // taken back costs no more drawing.
  const timer = setInterval(() => {
    if (track.readyState === "ended") clearInterval(timer);
    else drawNow();
  }, 1000 / framesPerSecond);
  return track;
}

/**
 * One context for all silent tracks, made when the first is needed.
 */
let sounds: AudioContext | undefined;

/** Nobody hears a thing: the level is made up, too. */
export function makeSilence(): MadeUpMedia {
  sounds ??= new AudioContext();
  const [track] = sounds.createMediaStreamDestination().stream.getAudioTracks();
  return new MadeUpMedia(track as MediaStreamTrack);
}

/**
 * Only cameras move it, so a shared screen uses up no look. The seventh camera looks like the
 * first.
 */
let count = 0;

/** Moving pictures without a camera. */
export const makePictures =
  (framesPerSecond: number) =>
  (source: TrackSource, _from: MediaParticipant): MadeUpMedia => {
    if (source === "camera") return new MadeUpMedia(film(person(count++), framesPerSecond));
    if (source === "screen_share") return new MadeUpMedia(film(screen, framesPerSecond));
    return makeSilence();
  };
