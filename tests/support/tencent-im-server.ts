/*
 * Runs a messaging service in memory on one local port, with commands as JSON over WebSocket and
 * files over plain HTTP. `connect` checks the signature and the session of a request, passes it to
 * the handler named by its command and sends the result back under the same `seq`. Handlers share
 * the sessions, kept by user, and the groups, kept by id. What happens in a group goes through
 * `tell`, which appends it to the group's list and wakes the polls waiting there.
 */
import { randomInt, randomUUID } from 'node:crypto';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { WebSocketServer, type WebSocket } from 'ws';

/**
 * Stand-in for the messaging service of Tencent Cloud: as much of its protocol as rooms need of its SDK.
 * It ignores app ids, so that one process can hold several members, each with an id of its own.
 */
export interface TencentImServer {
  /** "http://127.0.0.1:1234" */
  origin: string;
  /** The user's connection breaks and cannot be made for so long. */
  drop(userId: string, seconds: number): void;
  /** As the operator's back end tells a group something. */
  notice(groupId: string, field: string): void;
  /** A signature whose time has run out. */
  expire(signature: string): void;
  close(): Promise<void>;
}

type Body = Record<string, any>;

/**
 * One per user. It outlives a broken socket, so a returning user keeps the profile and signature;
 * only `wslogout` removes it.
 */
interface Session {
  userId: string;
  instance: string;
  signature: string;
  socket: WebSocket;
  profile: Map<string, unknown>;
}

interface Group {
  /**
   * Only ever grows: the message with `MsgSeq` n stands at index n - 1, and polling relies on
   * that.
   */
  messages: Body[];
  members: Set<string>;
  /** Requests that wait for the next message. */
  waiting: Set<() => void>;
}

/** Less than the 15 s after which the SDK gives up a request. */
const POLL_MS = 5_000;
/**
 * An absence must be longer than this to cost the user the groups; exactly 10 s does not.
 */
const LONG_ABSENCE_S = 10;
const EVENT = { message: 3, tip: 4, notice: 5, direct: 9, kicked: 10 };
const FAILURE = { notInGroup: 10007, expired: 70001 };

export async function startTencentIm(): Promise<TencentImServer> {
  const sessions = new Map<string, Session>();
  const groups = new Map<string, Group>();
  // Holds instance ids, not user ids, since the handshake of a connection names only the instance.
  const unreachable = new Set<string>();
  const expired = new Set<string>();
  const files = new Map<string, string>();
  const seconds = () => Math.floor(Date.now() / 1000);

  // Creates the group at its first mention, so that handlers need not deal with an unknown one.
  const groupOf = (id: string): Group => {
    const group = groups.get(id) ?? { messages: [], members: new Set(), waiting: new Set() };
    groups.set(id, group);
    return group;
  };
  const tell = (groupId: string, message: Body) => {
    const group = groupOf(groupId);
    const MsgSeq = group.messages.length + 1;
    const stamps = {
      MsgSeq,
      MsgTimeStamp: seconds(),
      MsgClientTime: seconds(),
      MsgRandom: randomInt(2 ** 32),
      TinyId: '1',
    };
    // `message` comes last so that a sender's own `MsgRandom` and `MsgClientTime` replace the
    // stamps. The push has to precede the waking, or the polls would find nothing new.
    group.messages.push({ ToGroupId: groupId, ...stamps, ...message });
    for (const wake of group.waiting) wake();
    return { MsgTime: seconds(), MsgSeq };
  };
  // `OpType` is 1 for joining and 2 for leaving.
  const tip = (groupId: string, userId: string, OpType: number) =>
    tell(groupId, {
      Event: EVENT.tip,
      GroupInfo: { GroupId: groupId },
      MsgBody: { OpType, Operator_Account: userId, List_Account: [userId] },
    });
  const leaveGroups = (userId: string) => {
    // `delete` is true only for a member, so groups without this user hear nothing.
    for (const [id, { members }] of groups) if (members.delete(userId)) tip(id, userId, 2);
  };
  const push = (userId: string, event: Body) =>
    send(sessions.get(userId)?.socket, { servcmd: 'im_open_push.msg_push', seq: 0 }, { EventArray: [event] });
  const senderOf = ({ userId, profile }: Session) => ({
    From_Account: userId,
    TinyId: tinyId(userId),
    From_AccountNick: profile.get('Tag_Profile_IM_Nick') ?? '',
    From_AccountHeadurl: profile.get('Tag_Profile_IM_Image') ?? '',
  });

  // Keyed by the part of `servcmd` after the dot. A command without an entry is answered with an
  // empty success.
  const answers: Record<string, (body: Body, session: Session) => Body | Promise<Body>> = {
    wslogin: () => ({ HelloInterval: 120, InstId: 1, TimeStamp: seconds() }),
    wslogout: (_body, { userId }) => {
      leaveGroups(userId);
      sessions.delete(userId);
      return {};
    },
    getmsg: () => ({ Cookie: 'c', SyncFlag: 2, MsgList: [] }),
    black_list_get: () => ({ StartIndex: 0 }),
    page_get: () => ({ CompleteFlag: 1 }),
    portrait_get_all: (_body, { userId, profile }) => ({
      UserProfileItem: [
        { To_Account: userId, ProfileItem: Array.from(profile, ([Tag, Value]) => ({ Tag, Value })) },
      ],
    }),
    portrait_set: ({ ProfileItem }, { profile }) => {
      for (const { Tag, Value } of ProfileItem) profile.set(Tag, Value);
      return {};
    },
    apply_join_group: ({ GroupId }, { userId }) => {
      const { members, messages } = groupOf(GroupId);
      // The order decides what the newcomer reads. With 4 messages so far, the tip becomes number
      // 5 and `StartSeq` is 6, so polling begins after the user's own arrival. Joining again adds
      // no second tip.
      if (!members.has(userId)) tip(GroupId, userId, 1);
      members.add(userId);
      const StartSeq = messages.length + 1;
      return { JoinedStatus: 'JoinedSuccess', HugeGroupFlag: 1, LongPollingKey: GroupId, StartSeq };
    },
    quit_group: ({ GroupId }, { userId }) => {
      groupOf(GroupId).members.delete(userId);
      tip(GroupId, userId, 2);
      return {};
    },
    get_group_self_member_info: ({ GroupIdList }, { userId }) => ({
      GroupIdList: GroupIdList.map((GroupId: string) => ({
        GroupId,
        Type: 'AVChatRoom',
        ErrorCode: groupOf(GroupId).members.has(userId) ? 0 : FAILURE.notInGroup,
      })),
    }),
    // A long poll. With 5 messages and `StartSeq` 6 it waits; when number 6 arrives, it returns
    // that one and `NextSeq` 7. If the time runs out first, the list is empty and `NextSeq` stays
    // 6.
    get_msg: async ({ Key, StartSeq }) => {
      const { messages, waiting } = groupOf(Key);
      if (messages.length < StartSeq) {
        let wake = () => {};
        await new Promise<void>((resolve) => {
          wake = resolve;
          waiting.add(wake);
          // Without `unref` a pending poll would keep the process alive.
          setTimeout(wake, POLL_MS).unref();
        });
        // Needed after a timeout as well as after a message, or old wakers would pile up in the
        // group.
        waiting.delete(wake);
      }
      return { Key, NextSeq: messages.length + 1, RspMsgList: messages.slice(StartSeq - 1) };
    },
    send_group_msg: ({ GroupId, MsgBody, Random, MsgClientTime, MsgPriority }, session) => {
      if (!groupOf(GroupId).members.has(session.userId)) return { ErrorCode: FAILURE.notInGroup };
      const sender = senderOf(session);
      return tell(GroupId, {
        ...{ Event: EVENT.message, MsgBody, MsgRandom: Random, MsgClientTime, MsgPriority },
        ...{ ...sender, GroupInfo: sender },
      });
    },
    // Nothing is stored: if the receiver has no session, the message is lost, yet the sender is
    // told of success.
    sendmsg: ({ To_Account, MsgBody, MsgSeq, MsgRandom, MsgClientTime }, session) => {
      const message = { To_Account, MsgBody, MsgSeq, MsgRandom, MsgClientTime, MsgTimeStamp: seconds() };
      push(To_Account, { Event: EVENT.direct, C2cMsgArray: [{ ...message, ...senderOf(session) }] });
      return { MsgTime: seconds() };
    },
    // One address serves both ways: a PUT stores the text there and a GET reads it. The random
    // part keeps files of the same name apart.
    pre_sig: ({ file_name }) => {
      const url = `${origin}/${randomUUID()}/${file_name}`;
      return { upload_url: url, download_url: url };
    },
  };

  function connect(socket: WebSocket, request: IncomingMessage): void {
    const instance = instanceOf(request);
    socket.on('message', async (data) => {
      const { head, body } = JSON.parse(String(data));
      const command = head.servcmd.split('.')[1];
      // Answered before the checks below, so a heartbeat succeeds even with an expired signature.
      if (command === 'alive') return send(socket, head, {});
      // The key that a login answers with takes the place of the name and the signature.
      const userId = head.identifier ?? head.a2;
      // A request without a signature is judged by the one kept at login, so `expire` also hits a
      // running session at its next command.
      if (expired.has(head.usersig ?? sessions.get(userId)?.signature)) {
        return send(socket, head, { ErrorCode: FAILURE.expired });
      }
      // Must come before the lookup, or a first login would find no session.
      if (command === 'wslogin') enter({ userId, instance, signature: head.usersig, socket });
      const session = sessions.get(userId);
      // An instance that another login has displaced gets an empty success, and its command
      // changes nothing.
      if (session?.instance !== instance) return send(socket, head, {});
      const answer = (await answers[command]?.(body, session)) ?? {};
      // The key handed out is the user id itself, which is why `a2` can be read as one above.
      send(socket, head, {
        ...(command === 'wslogin' && { A2Key: userId, TinyId: tinyId(userId) }),
        ...answer,
      });
    });
  }

  function enter({ signature, ...session }: Omit<Session, 'profile'>): void {
    const older = sessions.get(session.userId);
    if (older && older.instance !== session.instance) {
      // Has to happen before the new session is stored: `push` looks up the socket by user, and
      // here that is still the older one. The same instance coming back is not kicked.
      push(session.userId, {
        Event: EVENT.kicked,
        C2cNotifyMsgArray: [{ KickoutMsgNotify: { KickType: 1 } }],
      });
    }
    sessions.set(session.userId, {
      ...session,
      signature: signature ?? older?.signature,
      profile: older?.profile ?? new Map(),
    });
  }

  // The headers let pages of another origin use the files. Requests other than GET, such as a
  // browser's preflight, get an empty body.
  async function serveFile(request: IncomingMessage, response: ServerResponse): Promise<void> {
    response.setHeader('access-control-allow-origin', '*');
    response.setHeader('access-control-allow-headers', '*');
    response.setHeader('access-control-allow-methods', '*');
    if (request.method === 'PUT') files.set(request.url!, await text(request));
    response.end(request.method === 'GET' ? files.get(request.url!) : '');
  }

  const server = createServer((request, response) => void serveFile(request, response));
  const sockets = new WebSocketServer({
    server,
    verifyClient: ({ req }: { req: IncomingMessage }) => !unreachable.has(instanceOf(req)),
  });
  sockets.on('connection', connect);
  // Port 0 lets the system pick a free one, so several servers can run side by side; the address
  // is known only once listening has begun.
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  return {
    origin,
    drop(userId, duration) {
      const { instance, socket } = sessions.get(userId)!;
      // Blocked before the socket breaks, so that even an immediate reconnection is refused. The
      // user must have a session.
      unreachable.add(instance);
      socket.terminate();
      if (duration > LONG_ABSENCE_S) leaveGroups(userId);
      setTimeout(() => unreachable.delete(instance), duration * 1000);
    },
    notice: (groupId, UserDefinedField) =>
      void tell(groupId, { Event: EVENT.notice, MsgBody: { ReportType: 255, UserDefinedField } }),
    expire: (signature) => void expired.add(signature),
    async close() {
      // `server.close` waits for open connections, so the sockets have to go first.
      for (const socket of sockets.clients) socket.terminate();
      await new Promise((done) => server.close(done));
    },
  };
}

/**
 * A request's url is only a path, and `URL` needs some base to parse it; the host given here has
 * no effect.
 */
const instanceOf = (request: IncomingMessage) =>
  new URL(request.url!, 'http://localhost').searchParams.get('instanceid')!;
/**
 * Digits only: "lt" is 6c74 in hex, which gives "16c74" and then "16774".
 */
const tinyId = (userId: string) => `1${Buffer.from(userId).toString('hex')}`.replace(/\D/g, '7');

/**
 * Fields of `body` override the defaults: an `ErrorCode` of 10007 replaces the 0 and turns the
 * status to FAIL. Without a socket nothing is sent.
 */
function send(socket: WebSocket | undefined, { servcmd, seq }: Body, body: Body): void {
  const status = { ActionStatus: body.ErrorCode ? 'FAIL' : 'OK', ErrorCode: 0, ErrorInfo: '' };
  // The SDK reads binary frames alone.
  socket?.send(Buffer.from(JSON.stringify({ head: { servcmd, seq }, body: { ...status, ...body } })));
}
