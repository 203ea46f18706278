/*
 * Serves small HTML pages from which a teacher sends a prepared form into a live's talk. The route
 * comes first: it finds out who calls, stores live, person and tool under a new ticket, and
 * returns an address that holds the ticket. The raw handler then looks that ticket up for each
 * request, and a POST also builds a chat record, which goes into the studio's history and out
 * through `studios.chat`. Route and handler share nothing but the ticket map, which lives in
 * memory.
 */
import { randomUUID } from 'node:crypto';
import { ChatKind } from '@common/live-messages';
import type { CloudServices, RawHandler, Routes } from '../../contract';
import { readBody } from '../../http/body';
import { escapeMarkup, sendPage } from '../../http/page';
import { timeText } from '../../world/clock';
import { find } from '../../world/find';
import type { Live, Person } from '../../world/model';
import { PRIZES, QUESTIONNAIRES, RED_PACKETS, VOTES } from '../../world/seed-forms';
import { emptyStudio } from '../../world/studio-model';
import { newToken } from '../../world/world';
import { notThere } from '../support/refusals';
import { addRecord } from './chat';
import type { Studios } from './studios';

/**
 * Written into the address by the route and tested by the page handler. It ends in a slash, so
 * cutting it off a path leaves the bare ticket.
 */
const PAGES = '/local/live-tools/';

interface Form {
  form_id: string;
  form_title: string;
}
interface Tool {
  title: string;
  forms: Form[];
  /** Kind of the message that sends a form to the viewers, and of the one that ends it. */
  sent: number;
  /**
   * Left out for a tool that has no closing message; its page then draws no end button.
   */
  ended?: number;
}

/**
 * The keys are the values that the route accepts as `tool`.
 */
const TOOLS: Record<string, Tool> = {
  vote: { title: '投票', forms: VOTES, sent: ChatKind.vote, ended: ChatKind.voteEnded },
  questionnaire: {
    title: '问卷',
    forms: QUESTIONNAIRES,
    sent: ChatKind.questionnaire,
    ended: ChatKind.questionnaireEnded,
  },
  prize: { title: '抽奖', forms: PRIZES, sent: ChatKind.lottery },
  red_packet: { title: '红包', forms: RED_PACKETS, sent: ChatKind.redPacket },
};

const STYLE = `main{max-width:480px;margin:0 auto;padding:24px}h1{font-size:20px;margin:0 0 16px}ul{margin:0;padding:0;list-style:none}
li{display:flex;align-items:center;gap:8px;padding:12px 0;border-bottom:1px solid #e3e7ef}li span{flex:1}form{margin:0}
.plain{background:#eef1f6;color:#1f2533}.plain:hover{background:#e0e5ee}.done{padding:8px 12px;border-radius:6px;background:#e5f6ed;color:#0c7a47}`;

/**
 * Stand-ins for the pages behind a live's interaction tools: a teacher chooses what is prepared, and viewers get it
 * in their talk. The page opens in a frame or in another browser, so a ticket in its address says whose it is.
 */
export function createToolPages({ world, origin }: CloudServices, studios: Studios) {
  // Using a ticket doesn't remove it, so one address serves reloads and further presses until the
  // world is reset.
  const tickets = new Map<string, { live: Live; person: Person; tool: Tool }>();
  world.onReset(() => tickets.clear());

  function send(
    { live, person, tool }: { live: Live; person: Person; tool: Tool },
    form: Form,
    kind: number,
  ) {
    // A studio made here is attached to the live at once; a loose one would lose the record added
    // below.
    const studio = (live.studio ??= emptyStudio());
    const viewers = Object.values(studio.viewers).filter(({ online }) => online);
    // With nobody online the index is 0 and `winner` is undefined, so the name falls back to an
    // empty string. With three online and a random 0.5, the index is 1.
    const winner = viewers[Math.floor(Math.random() * viewers.length)];
    const content = {
      ...form,
      ...(tool.sent === ChatKind.lottery && { winner_name: winner?.nickname ?? '' }),
    };
    // The form travels twice: as JSON text in `org_msg_content`, and as flat fields in the message
    // sent below.
    const record = {
      comment_id: randomUUID().replaceAll('-', ''),
      content_type: kind,
      user_id: person.real_user_id,
      user_type: 1,
      wx_avatar: person.headimgurl,
      wx_nickname: person.nickname,
      user_title: '讲师',
      created_at: timeText(world.now()),
      org_msg_content: JSON.stringify(content),
      more_info: '',
      type: 0,
      is_show: 1,
      show_type: 0,
    };
    addRecord({ studio }, record);
    const { app_id, alive_id } = live;
    studios.chat(live, { ...record, ...content, msg_tag: record.comment_id, app_id, alive_id });
  }

  const routes: Routes = {
    /** Where a tool's page is for this teacher; `form_id` shows one form alone. */
    '_alive/client/live_tool_page': (request) => {
      // The caller is settled here, once. The page later takes live and person from the ticket and
      // asks for no login.
      const { live, person } = studios.caller(request);
      const tool = find(TOOLS, request.text('tool'));
      if (!tool) throw notThere('没有这个互动工具', 'There is no such tool');
      const ticket = newToken();
      tickets.set(ticket, { live, person, tool });
      const form = request.text('form_id');
      return { url: `${origin()}${PAGES}${ticket}${form ? `?form=${encodeURIComponent(form)}` : ''}` };
    },
  };

  const page: RawHandler = async (request, response, { pathname, searchParams }) => {
    if (!pathname.startsWith(PAGES)) return false;
    // The whole rest of the path is the key, so a further slash or segment finds no ticket and
    // gets the 404 page.
    const order = tickets.get(pathname.slice(PAGES.length));
    if (!order) {
      sendPage(
        response,
        '互动工具',
        '<main><p>这个页面已失效，请在直播间里重新打开。</p></main>',
        STYLE,
        404,
      );
      return true;
    }
    const { tool } = order;
    let done = '';
    if (request.method === 'POST') {
      const fields = new URLSearchParams((await readBody(request)).toString('utf8'));
      const form = tool.forms.find(({ form_id }) => form_id === fields.get('form'));
      const isEnd = fields.has('end') && tool.ended !== undefined;
      if (form) {
        // `isEnd` is true only if `tool.ended` is set, which is what the `!` relies on.
        send(order, form, isEnd ? tool.ended! : tool.sent);
        await world.changed();
        done = `<p class="done" role="status">${isEnd ? '已结束' : '已发送到直播间'}：${escapeMarkup(form.form_title)}</p>`;
      }
    }
    const wanted = searchParams.get('form');
    const rows = tool.forms
      .filter(({ form_id }) => !wanted || form_id === wanted)
      .map(({ form_id, form_title }) => {
        // A browser sends the name of the pressed button alone, so the presence of `end` tells the
        // two buttons of a form apart.
        const end =
          tool.ended === undefined ? '' : '<button class="plain" name="end" value="1">结束</button>';
        return `<li><span>${escapeMarkup(form_title)}</span><form method="post"><input type="hidden" name="form" value="${form_id}"><button>发送</button> ${end}</form></li>`;
      });
    sendPage(
      response,
      tool.title,
      `<main><h1>${tool.title}</h1>${done}<ul>${rows.join('')}</ul></main>`,
      STYLE,
    );
    return true;
  };

  return { routes, page };
}
