import { LocalStore, ownAccount } from '../settings';

/** What its writers never come back for must not grow for ever. */
const MOST_DRAFTS = 10;

interface Owned {
  /** Missing in drafts of former versions: whoever comes finds them. */
  account?: string;
}

/**
 * Messages that were being written. Each waits for its writer in its room, also when others write at this computer
 * meanwhile.
 */
export class KeptDrafts<Draft extends object> {
  constructor(
    private readonly key: 'discussionDraft' | 'liveDraft',
    /** Whether it was written in the room that is open. */
    private readonly isHere: (draft: Draft) => boolean,
  ) {}

  /** Former versions kept a single one. */
  private all(): (Draft & Owned)[] {
    return [LocalStore.getSingleData(this.key)].flat().filter(Boolean) as (Draft & Owned)[];
  }

  private readonly isOwn = (draft: Draft & Owned) =>
    this.isHere(draft) && (draft.account ?? ownAccount()) === ownAccount();

  own(): Draft | undefined {
    return this.all().find(this.isOwn);
  }

  /** Nothing: it was sent or deleted. */
  keep(draft: Draft | undefined): void {
    const own = draft ? [{ ...draft, account: ownAccount() }] : [];
    const others = this.all().filter((one) => !this.isOwn(one));
    LocalStore.setData({ [this.key]: [...own, ...others].slice(0, MOST_DRAFTS) });
  }
}
