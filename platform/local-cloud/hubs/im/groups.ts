import { GRACE_MS } from '../../../signalling/wire';
import { MESSAGES_EVENT, type WireMessage } from '../../../im/wire';
import type { EndReason, Session } from '../signalling';
import { pushToAll } from '../signalling-session';

export interface ImMember {
  appId: string;
  userId: string;
  groups: Set<ImGroup>;
}
export type ImSession = Session<ImMember>;

export const push = (session: ImSession, message: WireMessage) => session.push(MESSAGES_EVENT, [message]);

export class ImGroup {
  readonly members = new Set<ImSession>();

  constructor(
    readonly appId: string,
    readonly id: string,
  ) {}

  has(userId: string): boolean {
    return this.userIds().includes(userId);
  }

  userIds(): string[] {
    return [...this.members].map(({ state }) => state.userId);
  }

  /** Synchronous, so that all members get a group's messages in the same order. */
  send(message: WireMessage, sender?: ImSession): void {
    const receivers = [...this.members].filter((member) => member !== sender);
    pushToAll(receivers, MESSAGES_EVENT, [message]);
  }
}

interface GroupListener {
  joined(group: ImGroup, userId: string): void;
  /** The user's last connection in the group has ended for good; `hasLeft`: on purpose. */
  gone(appId: string, groupId: string, userId: string, hasLeft: boolean): void;
}

/** Group membership. A group is created with its first member and deleted with its last. */
export class ImGroups {
  private readonly groups = new Map<string, ImGroup>();
  /** Pending checks after a session was replaced, by group and user. */
  private readonly departures = new Map<string, ReturnType<typeof setTimeout>>();

  constructor(private readonly listener: GroupListener) {}

  find(appId: string, groupId: string): ImGroup | undefined {
    return this.groups.get(`${appId}/${groupId}`);
  }

  /** All apps' groups with this id. */
  named(groupId: string): ImGroup[] {
    return [...this.groups.values()].filter((group) => group.id === groupId);
  }

  /** Returns false when the session is a member already. */
  join(session: ImSession, groupId: string): boolean {
    const { appId, userId, groups } = session.state;
    const group = this.find(appId, groupId) ?? new ImGroup(appId, groupId);
    if (group.members.has(session)) return false;
    this.listener.joined(group, userId);
    this.groups.set(`${appId}/${groupId}`, group);
    group.members.add(session);
    groups.add(group);
    return true;
  }

  /** After "replaced" the newer client gets `GRACE_MS` to join before the user counts as gone. */
  leave(session: ImSession, group: ImGroup, reason: EndReason): void {
    const { appId, userId, groups } = session.state;
    group.members.delete(session);
    groups.delete(group);
    if (!group.members.size) this.groups.delete(`${appId}/${group.id}`);
    const key = `${appId}/${group.id}/${userId}`;
    clearTimeout(this.departures.get(key));
    const settle = () => {
      this.departures.delete(key);
      if (this.find(appId, group.id)?.has(userId)) return;
      this.listener.gone(appId, group.id, userId, reason === 'left');
    };
    if (reason === 'replaced') this.departures.set(key, setTimeout(settle, GRACE_MS));
    else settle();
  }

  close(): void {
    this.departures.forEach((timer) => clearTimeout(timer));
  }
}
