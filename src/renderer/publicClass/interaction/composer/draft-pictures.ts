import type { Segment } from './segments';

/** Object URLs of a draft's pictures. Deleting one can be undone, so all are kept until the draft is sent. */
export class DraftPictures {
  private readonly addresses = new Set<string>();

  add(picture: Blob): string {
    const address = URL.createObjectURL(picture);
    this.addresses.add(address);
    return address;
  }

  /** The sent ones belong to their messages from now on. */
  leave(sent: readonly Segment[]): void {
    for (const segment of sent) if (segment.kind === 'picture') this.addresses.delete(segment.address);
    this.addresses.forEach((address) => URL.revokeObjectURL(address));
    this.addresses.clear();
  }
}
