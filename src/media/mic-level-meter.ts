const MIC_METER_FFT_SIZE = 64;
/** What a quiet room sounds like. */
const MIC_METER_SILENCE = 0.1;

/** Reports how loud a microphone is, from 0 to 1, once per frame. Returns how to stop. */
export function startMicLevelMeter(
  stream: MediaStream,
  onLevel: (level: number) => void,
): () => void {
  const context = new AudioContext();
  // Refused only when the context is closed already.
  if (context.state === "suspended") context.resume().catch(() => {});
  const source = context.createMediaStreamSource(stream);
  const analyser = context.createAnalyser();
  analyser.fftSize = MIC_METER_FFT_SIZE;
  source.connect(analyser);
  const bins = new Uint8Array(analyser.frequencyBinCount);

  let frame = requestAnimationFrame(function measure() {
    frame = requestAnimationFrame(measure);
    analyser.getByteFrequencyData(bins);
    const level = bins.reduce((sum, bin) => sum + bin, 0) / bins.length / 255;
    onLevel(level < MIC_METER_SILENCE ? 0 : level);
  });
  return () => {
    cancelAnimationFrame(frame);
    source.disconnect();
    context.close().catch(() => {});
  };
}
