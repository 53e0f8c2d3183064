/** What both phone systems play goes first. Browsers that offer none of these record as they like. */
const formats = ['audio/mp4;codecs=mp4a.40.2', 'audio/mp4', 'audio/webm;codecs=opus'];

export interface Recording {
  /** Ends it and lets go of the microphone. */
  stop(): Promise<File>;
}

/** Records from now on. Fails when there is no microphone, or the app may not use it. */
export async function record(): Promise<Recording> {
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
  const release = () => stream.getTracks().forEach((track) => track.stop());
  try {
    const recorder = new MediaRecorder(stream, { mimeType: formats.find((type) => MediaRecorder.isTypeSupported(type)) });
    const parts: Blob[] = [];
    const ended = new Promise<void>((resolve) => (recorder.onstop = () => resolve()));
    recorder.ondataavailable = ({ data }) => void parts.push(data);
    recorder.start();
    return {
      async stop() {
        if (recorder.state !== 'inactive') recorder.stop();
        await ended;
        release();
        const type = recorder.mimeType.split(';')[0]!;
        return new File(parts, `${Date.now()}`, { type });
      },
    };
  } catch (error) {
    release();
    throw error;
  }
}
