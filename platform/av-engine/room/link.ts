import { MEDIA_KINDS, type MediaKind, type Signal, type Want } from '../wire';
import { withOpusParameters } from './opus';
import type { Outgoing } from './outgoing';
import { TrackSender } from './track-sender';

/** Browsers tell of a connection that fails, but never of one to which the other side says nothing. */
const LONGEST_SILENCE_MS = 20_000;

interface LinkOptions {
  connection: number;
  certificates: RTCCertificate[];
  outgoing: Outgoing;
  /** The other side sends music. */
  receivesMusic(): boolean;
  /** The other side's subscription. */
  wantOf(kind: MediaKind): Want | undefined;
  signal(signal: Omit<Signal, 'connection'>): void;
  /** The remote tracks can be shown. */
  onTracks(): void;
  onFailed(): void;
}

/**
 * The WebRTC connection between two members. Its first negotiation covers all kinds of tracks, so that
 * pictures and sound start and stop later without another one.
 */
export class Link {
  private readonly connection: RTCPeerConnection;
  private readonly senders = new Map<MediaKind, TrackSender>();
  private queue: Promise<unknown> = Promise.resolve();
  private offerAgain = false;
  private readonly patience: ReturnType<typeof setTimeout>;

  constructor(private readonly options: LinkOptions) {
    this.connection = new RTCPeerConnection({
      bundlePolicy: 'max-bundle',
      certificates: options.certificates,
    });
    this.connection.onicecandidate = ({ candidate }) => {
      if (candidate) options.signal({ candidate: candidate.toJSON() });
    };
    this.connection.onconnectionstatechange = () => {
      if (this.connection.connectionState === 'failed') options.onFailed();
    };
    this.patience = setTimeout(() => {
      if (this.connection.connectionState === 'new') options.onFailed();
    }, LONGEST_SILENCE_MS);
  }

  get number(): number {
    return this.options.connection;
  }

  get isConnected(): boolean {
    return this.connection.connectionState === 'connected';
  }

  /** On a running link it negotiates again, without a gap in what is sent. */
  offer(): void {
    this.inOrder(async () => {
      this.offerAgain = this.connection.signalingState !== 'stable';
      if (this.offerAgain) return;
      if (this.connection.getTransceivers().length === 0) {
        for (const kind of MEDIA_KINDS) {
          this.connection.addTransceiver(kind === 'audio' ? 'audio' : 'video', { direction: 'sendrecv' });
        }
        this.connection.getTransceivers().forEach(preferLightCodec);
      }
      await this.describe(await this.connection.createOffer());
    });
  }

  receive({ description, candidate }: Signal): void {
    this.inOrder(async () => {
      if (candidate) return this.connection.addIceCandidate(candidate);
      if (!description) return;
      await this.connection.setRemoteDescription(description);
      if (description.type === 'offer') {
        for (const transceiver of this.connection.getTransceivers()) {
          transceiver.direction = 'sendrecv';
          preferLightCodec(transceiver);
        }
        this.attachAll();
        await this.describe(await this.connection.createAnswer());
      } else {
        this.attachAll();
        if (this.offerAgain) this.offer();
      }
      this.options.onTracks();
    });
  }

  receiver(kind: MediaKind): RTCRtpReceiver | undefined {
    return this.senders.has(kind) ? this.transceiver(kind)?.receiver : undefined;
  }

  /** Sends or pauses the track, after a change of the track, its encoding or the other side's subscription. */
  update(kind: MediaKind): void {
    const sender = this.senders.get(kind);
    const { outgoing } = this.options;
    const want = this.options.wantOf(kind);
    const source = outgoing.get(kind);
    if (want?.on && source && !source.paused) sender?.send(source, outgoing.encodingFor(want));
    else sender?.pause();
  }

  stats(): Promise<RTCStatsReport> {
    return this.connection.getStats();
  }

  /** Those that keep the connection alive count, too; some browsers count media alone by their streams. */
  async receivedPackets(): Promise<number> {
    let packets = 0;
    (await this.stats()).forEach(({ packetsReceived = 0, responsesReceived = 0 }) => {
      packets += packetsReceived + responsesReceived;
    });
    return packets;
  }

  close(): void {
    clearTimeout(this.patience);
    this.connection.onicecandidate = null;
    this.connection.onconnectionstatechange = null;
    this.connection.close();
  }

  private transceiver(kind: MediaKind): RTCRtpTransceiver | undefined {
    return this.connection.getTransceivers()[MEDIA_KINDS.indexOf(kind)];
  }

  private attachAll(): void {
    for (const kind of MEDIA_KINDS) {
      const sender = this.transceiver(kind)?.sender;
      if (sender && !this.senders.has(kind)) this.senders.set(kind, new TrackSender(sender));
      this.update(kind);
    }
  }

  private async describe(description: RTCSessionDescriptionInit): Promise<void> {
    const sdp = withOpusParameters(description.sdp ?? '', this.options.receivesMusic());
    await this.connection.setLocalDescription({ type: description.type, sdp });
    this.options.signal({ description: { type: description.type, sdp } });
  }

  /** Descriptions and candidates must be applied in the order in which they came. */
  private inOrder(step: () => Promise<void>): void {
    this.queue = this.queue.then(step).catch((error) => {
      if (this.connection.connectionState === 'closed') return;
      console.warn('Media connection failed', error);
      this.options.onFailed();
    });
  }
}

/**
 * H.264 takes half the processor time of the browser's own choice, and hardly any with hardware encoding. A
 * short list keeps the descriptions short, which speeds up joining a full room.
 */
const CODECS = ['video/H264', 'video/VP8', 'video/rtx'];

function preferLightCodec(transceiver: RTCRtpTransceiver): void {
  if (transceiver.receiver.track.kind !== 'video') return;
  const all = RTCRtpReceiver.getCapabilities('video')?.codecs ?? [];
  const known = CODECS.flatMap((name) => all.filter(({ mimeType }) => mimeType === name));
  if (known.length > 0) transceiver.setCodecPreferences(known);
}
