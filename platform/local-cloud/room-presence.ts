type LeftListener = (appId: string, roomId: string, userId: string) => void;

/** Who is in which room of a hub, which keeps this for areas that go by it. */
export class RoomPresence {
  private readonly present = new Set<string>();
  private readonly listeners: LeftListener[] = [];

  enter(...member: Parameters<LeftListener>): void {
    this.present.add(member.join('/'));
  }

  leave(...member: Parameters<LeftListener>): void {
    if (this.present.delete(member.join('/'))) this.listeners.forEach((listener) => listener(...member));
  }

  has(...member: Parameters<LeftListener>): boolean {
    return this.present.has(member.join('/'));
  }

  onLeft(listener: LeftListener): void {
    this.listeners.push(listener);
  }
}
