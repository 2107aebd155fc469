/**
 * Plays the sound of another program, which the desktop host sends in blocks of interleaved samples.
 * They come in bursts: some wait here before the first is heard, and when the queue grows (the page
 * was busy, the clocks differ) the oldest go, so that the sound never falls behind the picture.
 */

const startSeconds = 0.04;
const mostSeconds = 0.25;

class AppAudioProcessor extends AudioWorkletProcessor {
  /** @type {Float32Array[]} */
  blocks = [];
  /** Samples of the first block that have been played. */
  played = 0;
  /** Samples that wait, of all channels. */
  waiting = 0;
  isPlaying = false;

  constructor(options) {
    super();
    this.channels = options.outputChannelCount[0];
    this.port.onmessage = ({ data }) => this.take(data);
  }

  take(block) {
    this.blocks.push(block);
    this.waiting += block.length;
    const perSecond = this.channels * sampleRate;
    if (this.waiting <= mostSeconds * perSecond) return;
    while (this.waiting > startSeconds * perSecond && this.blocks.length > 1) this.drop();
  }

  drop() {
    this.waiting -= this.blocks.shift().length - this.played;
    this.played = 0;
  }

  process(_, [output]) {
    const { channels } = this;
    if (!this.isPlaying) this.isPlaying = this.waiting >= startSeconds * channels * sampleRate;
    if (!this.isPlaying) return true;
    for (let frame = 0; frame < output[0].length; frame++) {
      if (this.waiting < channels) {
        // Nothing left: the rest stays silent, and some have to wait again.
        this.isPlaying = false;
        break;
      }
      const [block] = this.blocks;
      for (let channel = 0; channel < channels; channel++) {
        output[channel][frame] = block[this.played + channel];
      }
      this.played += channels;
      this.waiting -= channels;
      if (this.played >= block.length) {
        this.blocks.shift();
        this.played = 0;
      }
    }
    return true;
  }
}

registerProcessor("app-audio-processor", AppAudioProcessor);
