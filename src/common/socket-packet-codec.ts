/**
 * Encoding of requests to the message gateway: a string with a header of UTF-16 units (four for the request
 * id, one for the length of the route), the route, and the body as JSON.
 */
const HEADER_UNITS = 5;
const LONGEST_ROUTE = 255;

export interface SocketPacket {
  id: number;
  route: string;
  /** JSON text. */
  body: string;
}

export const SocketPacketCodec = {
  encode(id: number, route: string, body: string): string {
    if (route.length > LONGEST_ROUTE) throw new Error('route maxlength is overflow');
    const header = [id >> 24, id >> 16, id >> 8, id, route.length].map((unit) => unit & 255);
    return String.fromCharCode(...header) + route + body;
  },

  decode(packet: string): SocketPacket {
    const [a = 0, b = 0, c = 0, d = 0, length = 0] = Array.from(packet.slice(0, HEADER_UNITS), (unit) =>
      unit.charCodeAt(0),
    );
    const bodyStart = HEADER_UNITS + length;
    return {
      id: ((a << 24) | (b << 16) | (c << 8) | d) >>> 0,
      route: packet.slice(HEADER_UNITS, bodyStart),
      body: packet.slice(bodyStart),
    };
  },
};
