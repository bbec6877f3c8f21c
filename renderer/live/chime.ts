const TONES = [660, 880];

/** Plays two rising notes. On a computer without sound, does nothing. */
export function playChime(): void {
  try {
    const audio = new AudioContext();
    for (const [place, pitch] of TONES.entries()) {
      const from = audio.currentTime + 0.22 * place;
      const tone = new OscillatorNode(audio, { frequency: pitch });
      const volume = new GainNode(audio, { gain: 0 });
      volume.gain.setValueAtTime(0, from);
      volume.gain.linearRampToValueAtTime(0.18, from + 0.02);
      volume.gain.exponentialRampToValueAtTime(0.001, from + 0.32);
      tone.connect(volume).connect(audio.destination);
      tone.start(from);
      tone.stop(from + 0.35);
    }
    setTimeout(() => void audio.close().catch(() => {}), 1200);
  } catch {
    // The timer also works without sound.
  }
}
