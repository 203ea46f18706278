import { WebSocket } from 'ws';
import { wait } from '@common/wait';
import { PUBLIC_CLASS_APP_ID } from '../../../platform/local-cloud/app-ids';
import type { LocalCloud } from '../../../platform/local-cloud/server';
import { enterGroups, type ImMember } from '../im-member';

/** The server takes ten messages a second from each viewer. */
const PAUSE_MS = 120;

/** Some ask, and some send a picture: every so-manieth message. */
const QUESTION = 10;
const PICTURE = 25;

const textOf = (number: number) => `${number}: how do you get from the second line to the third? `;

/** Viewers of a live who do nothing but write; they need no pages. */
export class Audience {
  private count = 0;

  private constructor(
    private readonly members: ImMember[],
    private readonly group: string,
    private readonly picture: string,
  ) {}

  /** With the address of a picture they ask and send pictures, too; else they only chat. */
  static async enter(
    { origin, services }: LocalCloud,
    aliveId: string,
    size: number,
    picture = '',
  ): Promise<Audience> {
    // Node has none of its own yet.
    globalThis.WebSocket ??= WebSocket as never;
    const group = services.world.data.lives[aliveId]!.group_id;
    const enter = (_: unknown, index: number) => {
      const userId = `u_reader${index}`;
      const userSig = services.signatures.sign(PUBLIC_CLASS_APP_ID, userId);
      return enterGroups({ server: origin, appId: PUBLIC_CLASS_APP_ID, userId, userSig }, group);
    };
    return new Audience(await Promise.all(Array.from({ length: size }, enter)), group, picture);
  }

  /** Gives the id of the message, which is also that of its row. */
  say(member = this.members[this.count % this.members.length]!): string {
    const number = (this.count += 1);
    const comment_id = `reader${number}`;
    const record = {
      comment_id,
      msg_tag: comment_id,
      content_type: 0,
      type: 0,
      is_show: 1,
      msg_content: textOf(number).repeat(1 + (number % 3)),
      wx_nickname: `Reader ${number % this.members.length}`,
      wx_avatar: '',
      ...this.otherThanChat(number),
    };
    // The server lets through as much as a live bears.
    member.say(this.group, JSON.stringify(record)).catch(() => {});
    return comment_id;
  }

  private otherThanChat(number: number): object {
    const { picture } = this;
    if (!picture) return {};
    if (number % PICTURE === 0) {
      return { content_type: 2, msg_content: [1, 2, 3].map(() => ({ DownUrl: picture })) };
    }
    return { type: Number(number % QUESTION === 0) };
  }

  /** All write, as fast as they may. Gives the id of the last message. */
  async talk(milliseconds: number, pause = PAUSE_MS): Promise<string> {
    const end = Date.now() + milliseconds;
    let last = '';
    await Promise.all(
      this.members.map(async (member) => {
        while (Date.now() < end) {
          last = this.say(member);
          await wait(pause);
        }
      }),
    );
    return last;
  }

  async leave(): Promise<void> {
    await Promise.all(this.members.map(({ client }) => client.logout()));
  }
}
