import type { Outgoing } from '../room/outgoing';
import { settling } from '../settling';
import type { MediaKind } from '../wire';
import { CHANNELS, type Channel, type Encodings } from './channels';
import { noteFailure } from './failures';
import type { RtcClient } from './sdk';

interface Sent {
  source: MediaStreamTrack;
  /** The SDK changes size and rate of the track that it gets, and the own one has other viewers. */
  copy: MediaStreamTrack;
  fixed: string;
}

/** Gives one kind of own track to the cloud and follows its changes. */
export class Sender {
  private readonly channel: Channel;
  private sent: Sent | undefined;
  readonly update = settling(() => this.apply());

  constructor(
    private readonly kind: MediaKind,
    client: RtcClient,
    private readonly outgoing: Outgoing,
    private readonly isOnStage: () => boolean,
  ) {
    this.channel = CHANNELS[kind](client);
  }

  /** The copy is of no more use; the SDK stops by itself. */
  close(): void {
    this.sent?.copy.stop();
    this.sent = undefined;
  }

  private async apply(): Promise<void> {
    const { channel, kind } = this;
    const wanted = this.isOnStage() ? this.outgoing.get(kind) : undefined;
    const fixed = JSON.stringify([channel.fixed?.(this.encodings)]);
    try {
      if (this.sent && (!wanted || this.sent.fixed !== fixed)) {
        this.close();
        await channel.stop();
      }
      if (!wanted) return;
      const before = this.sent;
      const copy = before?.source === wanted.track ? before.copy : wanted.track.clone();
      copy.enabled = !wanted.paused;
      this.sent = { source: wanted.track, copy, fixed };
      try {
        await (before ? channel.update(copy, this.encodings) : this.start(copy));
      } finally {
        // The copy is stopped after a failure, too: each one that runs keeps the camera on.
        if (before && before.copy !== copy) before.copy.stop();
      }
    } catch (error) {
      noteFailure(`The cloud did not take our ${kind}`, error);
    }
  }

  /** After a failure the next change starts anew. */
  private async start(copy: MediaStreamTrack): Promise<void> {
    try {
      await this.channel.start(copy, this.encodings);
    } catch (error) {
      this.close();
      throw error;
    }
  }

  private readonly encodings: Encodings = (of) => {
    const small = of === 'small';
    return this.outgoing.encodingFor({ kind: small ? 'video' : of, small, on: true, width: 0 });
  };
}
