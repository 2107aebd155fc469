/*
 * Shows the connection quality of one participant and the figures measured for each of their
 * tracks. useParticipantStats supplies the numbers, rowsOf turns a track into pairs of label and
 * text, and TrackStatsBlock draws those that have a text, followed by the layers. Throughout,
 * undefined means not measured: it either drops a row or, where figures stand side by side,
 * becomes a dash.
 */
import { X } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import type { KeyTail } from "@/i18n/keys";
import type { participantStatsSlot } from "@/shell/slots/calls";
import type { SlotProps } from "@/shell/slots/slot";
import { cn } from "@/ui/cn";
import { IconButton } from "@/ui/controls/IconButton";
import type { LayerStats, TrackStats } from "./track-stats";
import { useParticipantStats } from "./use-participant-stats";

const texts = "ulmera.calls.participant.stats";

type Label = KeyTail<`${typeof texts}.labels.`>;

/** By their numbers. */
const qualities = [
  { text: "poor", isBad: true },
  { text: "good", isBad: false },
  { text: "excellent", isBad: false },
  { text: "lost", isBad: true },
] as const;

/**
 * A source that isn't listed is shown under its raw name.
 */
const sources: Partial<Record<TrackStats["source"], KeyTail<`${typeof texts}.sources.`>>> = {
  microphone: "microphone",
  camera: "camera",
  screen_share: "screenShare",
  screen_share_audio: "screenShareAudio",
};

/**
 * Keeps its place even when nothing is measured, as it is joined with other figures: 29.97 gives
 * "30 fps", undefined gives "— fps".
 */
const formatFps = (fps: number | undefined) => `${fps === undefined ? "—" : Math.round(fps)} fps`;

/** A number with its unit; nothing for what isn't measured. */
const measured = (value: number | undefined, unit: string, digits = 0) =>
  value === undefined ? undefined : `${value.toFixed(digits)} ${unit}`;

/**
 * Zero counts as unmeasured too, so 1280 and 720 give "1280×720" but 0 and 0 give nothing.
 */
const size = (width: number | undefined, height: number | undefined) =>
  width && height ? `${width}×${height}` : undefined;

/** Nothing limits what is as good as it can be. */
const reason = (limitation: string | undefined) => (limitation === "none" ? undefined : limitation);

/**
 * The order here is the order on the screen. Values are texts, so that a loss of 0 becomes "0" and
 * still gets its row, while an undefined or empty text gets none.
 */
function rowsOf(track: TrackStats): readonly [Label, string | undefined][] {
  // Accelerated playing shortens the sound and decelerated playing lengthens it, hence the names.
  // A deceleration of 2.5 and an acceleration of 1 read "+2.5 / −1.0 %"; if either is missing, the
  // row is left out.
  const { accelerationPct: less, decelerationPct: more } = track;
  // The frame rate has no row of its own: without a frame size it isn't shown for the track.
  const frames = size(track.frameWidth, track.frameHeight);
  return [
    ["bitrate", measured(track.bitrateKbps, "kbps")],
    ["loss", track.packetsLost?.toString()],
    ["jitter", measured(track.jitterMs, "ms")],
    ["rtt", measured(track.rttMs, "ms")],
    ["resolution", size(track.width, track.height)],
    ["codec", track.mimeType],
    ["limitation", reason(track.qualityLimitationReason)],
    ["encoder", track.encoderImplementation],
    ["frames", frames && `${frames} · ${formatFps(track.fps)}`],
    ["publishedLayers", track.publishedLayerHeights?.map((height) => `${height}p`).join(" · ")],
    ["decoder", track.decoderImplementation],
    ["concealed", measured(track.concealedPct, "%", 1)],
    [
      "stretch",
      less === undefined || more === undefined
        ? undefined
        : `+${more.toFixed(1)} / −${less.toFixed(1)} %`,
    ],
    ["jitterBuffer", measured(track.jitterBufferMs, "ms")],
  ];
}

/** What is measured of somebody's sound and pictures, over the corner of their tile. */
export function ParticipantStatsPanel({
  participant,
  onClose,
}: SlotProps<typeof participantStatsSlot>) {
  const translate = useTranslate();
  const { connectionQuality, tracks } = useParticipantStats(participant);
  // The quality is used as an index, from 0 for poor to 3 for lost, so the order of the list must
  // not change. A number outside it finds no entry, and the header then leaves the word out.
  const quality = qualities[connectionQuality];
  const title = translate(`${texts}.title`);
  return (
    <section
      aria-label={title}
      className="absolute top-[calc(var(--tile-top,0px)+8px)] left-2 z-1 flex max-h-[calc(100%-var(--tile-top,0px)-16px)] w-72 max-w-[calc(100%-16px)] cursor-auto flex-col rounded-[14px] bg-popover/94 text-popover-foreground text-xs leading-4.5 shadow-popup inset-ring-1 inset-ring-border backdrop-blur-lg"
    >
      <header className="flex h-11 shrink-0 items-center gap-2 pr-1.5 pl-3.5">
        <b className="font-bold font-title text-sm">{title}</b>
        {quality && (
          <span
            className={cn(
              "font-mono",
              quality.isBad ? "text-destructive-text" : "text-success-text",
            )}
          >
            {translate(`${texts}.quality.${quality.text}`)}
          </span>
        )}
        <IconButton
          size="sm"
          icon={<X />}
          title={translate(`${texts}.close`)}
          onClick={onClose}
          className="ml-auto"
        />
      </header>
      <div className="flex min-h-0 select-text flex-col gap-2.5 divide-y divide-border overflow-y-auto overscroll-contain px-3.5 pb-3 *:not-last:pb-2.5">
        {tracks.length === 0
          ? "—"
          : tracks.map((track) => <TrackStatsBlock key={track.sid} track={track} />)}
      </div>
    </section>
  );
}

/**
 * Each block skips the rows without a value, so a track shows only what was measured for it. The
 * layers get their heading only when there is at least one.
 */
function TrackStatsBlock({ track }: { track: TrackStats }) {
  const translate = useTranslate();
  const source = sources[track.source];
  const label = (name: Label) => translate(`${texts}.labels.${name}`);
  return (
    <div>
      <h5 className="mb-0.5 flex items-baseline gap-1.5 font-semibold text-[0.8125rem] leading-5">
        {source ? translate(`${texts}.sources.${source}`) : track.source}
        <span className="font-normal text-muted-foreground text-xs">{track.kind}</span>
        {track.muted && (
          <span className="ml-auto font-normal text-destructive-text text-xs">
            {label("muted")}
          </span>
        )}
      </h5>
      {rowsOf(track).map(
        ([name, value]) => value && <StatsRow key={name} label={label(name)} value={value} />,
      )}
      {track.layers && track.layers.length > 0 && (
        <>
          <h6 className="mt-2 mb-0.5 font-semibold">{label("layers")}</h6>
          <div className="flex flex-col gap-1.5">
            {track.layers.map((layer, index) => (
              <LayerStatsRow key={layer.rid ?? index} layer={layer} />
            ))}
          </div>
        </>
      )}
    </div>
  );
}

type RowProps = { label: string; value: string; className?: string };

/**
 * The order of the two spans matters: LayerStatsRow colours them through first-child and
 * last-child selectors in className.
 */
const StatsRow = ({ label, value, className }: RowProps) => (
  <p className={cn("flex justify-between gap-4", className)}>
    <span className="whitespace-nowrap text-muted-foreground">{label}</span>
    <span className="text-right tabular-nums">{value}</span>
  </p>
);

/**
 * Sums up one layer in a row of figures, with rows for its targets and its limitation below when
 * they are known. An inactive layer shows a text in place of the figures, but keeps the other
 * rows.
 */
function LayerStatsRow({ layer }: { layer: LayerStats }) {
  const translate = useTranslate();
  const { rid = "—", frameWidth, frameHeight, fps, bitrateKbps, inactive } = layer;
  // Dashes keep the three figures in their places: 640×360 at 30 fps without a bitrate reads
  // "640×360 · 30 fps · —".
  const figures = [
    size(frameWidth, frameHeight) ?? "—",
    formatFps(fps),
    measured(bitrateKbps, "kbps") ?? "—",
  ];
  // A target that isn't known drops out together with its sign. 30 and 1200 give "≤30 fps · ≤1200
  // kbps"; with neither the text is empty and the row is omitted.
  const targets = [measured(layer.targetFps, "fps"), measured(layer.targetBitrateKbps, "kbps")]
    .flatMap((target) => (target ? `≤${target}` : []))
    .join(" · ");
  const limitation = reason(layer.limitation);
  return (
    <div>
      <StatsRow
        label={rid}
        value={inactive ? translate(`${texts}.labels.layerOff`) : figures.join(" · ")}
        className="[&>span:first-child]:font-mono [&>span:first-child]:text-foreground"
      />
      {targets && <StatsRow label={translate(`${texts}.labels.target`)} value={targets} />}
      {limitation && (
        <StatsRow
          label={translate(`${texts}.labels.limitation`)}
          value={limitation}
          className="[&>span:last-child]:text-warning-text"
        />
      )}
    </div>
  );
}
