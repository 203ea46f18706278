import { MINUTE } from '../../world/clock';
import { newToken } from '../../world/world';

const LIFETIME = 5 * MINUTE;

/** A QR code that waits for its scan. */
interface Ticket {
  expires: number;
  /** "" = the person who scans logs in; else the person who links a WeChat account. */
  linksFor: string;
}

export function createQrTickets(now: () => number) {
  const tickets = new Map<string, Ticket>();
  return {
    create(linksFor = ''): string {
      for (const [token, { expires }] of tickets) if (expires < now()) tickets.delete(token);
      const token = newToken();
      tickets.set(token, { linksFor, expires: now() + LIFETIME });
      return token;
    },
    find(token: string): Ticket | undefined {
      const ticket = tickets.get(token);
      return ticket && ticket.expires >= now() ? ticket : undefined;
    },
    use: (token: string) => tickets.delete(token),
  };
}

export type QrTickets = ReturnType<typeof createQrTickets>;
