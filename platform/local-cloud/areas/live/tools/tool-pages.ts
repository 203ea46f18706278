import { Refusal, type CloudServices, type RawHandler, type Routes } from '../../../contract';
import { readBody } from '../../../http/body';
import { sendPage } from '../../../http/page';
import { find } from '../../../world/find';
import type { Live, Person } from '../../../world/model';
import { newToken } from '../../../world/world';
import { notThere } from '../../support/refusals';
import type { Studios } from '../studios';
import { TOOLS, type Forms, type Tool } from './forms';
import { PAGE_SCRIPT, pageStyle, toolPage } from './tool-page-view';

const PAGES = '/local/live-tools/';

interface Ticket {
  live: Live;
  person: Person;
  tool: Tool;
  isEnglish: boolean;
  isDark: boolean;
}

/**
 * Stand-ins for the pages behind a live's interaction tools: a teacher chooses what is prepared, viewers get it in
 * their talk, and the page counts their answers. It opens in a frame, where no login reaches it, so a ticket in its
 * address says whose it is.
 */
export function createToolPages({ world, origin }: CloudServices, studios: Studios, forms: Forms) {
  const tickets = new Map<string, Ticket>();
  world.onReset(() => tickets.clear());

  const routes: Routes = {
    /** Where a tool's page is for this teacher; `form_id` shows one form alone. */
    '_alive/client/live_tool_page': (request) => {
      const { live, person } = studios.caller(request);
      const tool = find(TOOLS, request.text('tool'));
      if (!tool) throw notThere('没有这个互动工具', 'There is no such tool');
      const ticket = newToken();
      const isDark = request.text('theme') === 'dark';
      tickets.set(ticket, { live, person, tool, isDark, isEnglish: request.language === 'en' });
      const form = request.text('form_id');
      return { url: `${origin()}${PAGES}${ticket}${form ? `?form=${encodeURIComponent(form)}` : ''}` };
    },
  };

  /** Carries out what a button of the page stands for. Gives what to tell the teacher when it can't be done. */
  function press({ live, person, tool, isEnglish }: Ticket, fields: URLSearchParams): string {
    const form = tool.forms.find(({ form_id }) => form_id === fields.get('form'));
    const round = Number(fields.get('round'));
    try {
      if (form && fields.get('act') === 'send') forms.send(live, person, tool, form, round);
      if (form && fields.get('act') === 'end') forms.end(live, person, tool, form, round);
      return '';
    } catch (error) {
      if (error instanceof Refusal) return isEnglish ? error.text.en : error.text.zh;
      throw error;
    }
  }

  const page: RawHandler = async (request, response, { pathname, search, searchParams }) => {
    if (!pathname.startsWith(PAGES)) return false;
    const ticket = tickets.get(pathname.slice(PAGES.length));
    if (!ticket) {
      const gone =
        '<main><p>这个页面已失效，请重新打开。<br>This page is out of date; please open it again.</p></main>';
      sendPage(response, '', gone, pageStyle(false), 404);
      return true;
    }
    let problem = '';
    if (request.method === 'POST') {
      problem = press(ticket, new URLSearchParams((await readBody(request)).toString('utf8')));
      await world.changed();
      if (!problem) {
        // Loaded anew, the page asks for nothing twice.
        response.writeHead(303, { Location: pathname + search }).end();
        return true;
      }
    }
    const { live, tool, isEnglish, isDark } = ticket;
    const wanted = searchParams.get('form');
    const shown = tool.forms
      .filter(({ form_id }) => !wanted || form_id === wanted)
      .map((form) => ({ form, sent: find(live.studio?.forms ?? {}, form.form_id) }));
    const viewers = live.studio?.viewers ?? {};
    const { title, body } = toolPage(tool, shown, viewers, isEnglish, problem);
    sendPage(response, title, `${body}<script>${PAGE_SCRIPT}</script>`, pageStyle(isDark));
    return true;
  };

  return { routes, page };
}
