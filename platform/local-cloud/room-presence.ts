type LeftListener = (appId: string, roomId: string, userId: string) => void;

/** Members by room. A hub keeps this for the areas that depend on it. */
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
