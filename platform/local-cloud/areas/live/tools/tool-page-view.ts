/*
 * Draws the page of one interaction tool as strings: its style, its script and its body.
 * `toolPage` keeps no state; each request draws all forms anew from what it is given, and each
 * form gets a state line, a button and figures. In the browser the script fetches the same address
 * again, by a timer or after a press, and swaps the content of `main` if it differs. It therefore
 * depends on the markup made here: one `main`, one `.problem` and ids on the buttons.
 */
import { escapeMarkup } from '../../../http/page';
import type { PreparedForm } from '../../../world/seed/forms';
import type { SentForm, Viewer } from '../../../world/studio-model';
import { sum, type Tool } from './forms';

type Words = readonly [zh: string, en: string];

const TITLES: Record<Tool['kind'], Words> = {
  vote: ['投票', 'Votes'],
  questionnaire: ['问卷', 'Questionnaires'],
  prize: ['抽奖', 'Lucky draw'],
  red_packet: ['红包', 'Red packets'],
};
/**
 * Labels for the first round; later ones read "Once more", whatever the tool.
 */
const SEND: Record<Tool['kind'], Words> = {
  vote: ['发起投票', 'Start'],
  questionnaire: ['发放问卷', 'Send'],
  prize: ['抽奖', 'Draw'],
  red_packet: ['发红包', 'Send'],
};

/**
 * Both palettes define the same variable names, as the common style refers to colours by these
 * names, apart from the fixed ones of the problem notice.
 */
const LIGHT =
  '--ground:#fff;--ink:#1f2533;--soft:#616c7e;--line:#e3e7ef;--track:#eef1f6;--mark:#1f63ee;--good:#0c7a47';
/** As the dialogs of the live room. */
const DARK =
  'color-scheme:dark;--ground:#232833;--ink:#e8ebf2;--soft:#a3adbf;--line:#3a4150;--track:#353c4a;--mark:#6f9dff;--good:#5cc792';

const STYLE = `::-webkit-scrollbar{width:8px}::-webkit-scrollbar-thumb{border-radius:4px;background:var(--line)}
body{color:var(--ink);background:var(--ground)}main{padding:0 2px}ul,ol{margin:0;padding:0;list-style:none}h2{font-size:15px;margin:0}
main>ul>li{padding:16px 0;border-top:1px solid var(--line)}main>ul>li:first-child{border:0;padding-top:4px}
header{display:flex;align-items:center;gap:12px}header div{flex:1;min-width:0}small{color:var(--soft)}form{margin:0}
button{white-space:nowrap}.plain{background:var(--track);color:var(--ink)}.plain:hover{background:var(--line)}
.on{color:var(--good)}h3{font-size:13px;font-weight:500;margin:12px 0 0}ol li{display:grid;grid-template-columns:1fr auto;gap:0 12px;margin-top:8px;font-size:13px}
ol i{grid-column:span 2;height:6px;margin-top:4px;border-radius:3px;background:linear-gradient(var(--mark),var(--mark)) no-repeat var(--track);background-size:var(--part) 100%}
.problem:empty{display:none}.problem{margin:0 0 8px;padding:8px 12px;border-radius:6px;background:#fdecec;color:#c92933}`;

export const pageStyle = (isDark: boolean) => `:root{${isDark ? DARK : LIGHT}}${STYLE}`;

/**
 * The window around the page is as high as its text. Figures come by themselves, and never under a press; a press
 * that the server doesn't hear is told.
 */
export const PAGE_SCRIPT = `const tell = (name, ...args) => parent.postMessage({ qvWebView: name, args }, '*');
const problem = document.querySelector('.problem'), main = document.querySelector('main');
function fit() {
  const height = Math.min(480, Math.max(160, document.body.scrollHeight));
  tell('setWindowStyle', { width: '480px', height: height + 'px' });
}
async function ask(options) {
  const answer = await fetch(location.href, options);
  if (!answer.ok) throw new Error(answer.status);
  return new DOMParser().parseFromString(await answer.text(), 'text/html');
}
function show(page) {
  const next = page.querySelector('main').innerHTML;
  if (next === main.innerHTML) return;
  const { id } = document.activeElement;
  main.innerHTML = next;
  if (id) document.getElementById(id)?.focus();
  fit();
}
addEventListener('submit', async (event) => {
  event.preventDefault();
  const { target, submitter } = event;
  const body = new URLSearchParams(new FormData(target, submitter));
  submitter.disabled = true;
  try {
    const page = await ask({ method: 'POST', body });
    problem.textContent = page.querySelector('.problem').textContent;
    show(page);
  } catch {
    problem.textContent = problem.dataset.lost;
  }
  submitter.disabled = false;
  fit();
});
addEventListener('keydown', ({ key }) => key === 'Escape' && tell('close'));
setInterval(() => main.querySelector(':active, :disabled') || ask().then(show, () => {}), 1500);
fit();`;

/** Of all that are prepared, or of the one that a message has led to. */
interface ShownForm {
  form: PreparedForm;
  /**
   * Undefined as long as the form has never been sent.
   */
  sent: SentForm | undefined;
}

export function toolPage(
  { kind, ended }: Tool,
  forms: ShownForm[],
  viewers: Record<string, Viewer>,
  isEnglish: boolean,
  problem: string,
): { title: string; body: string } {
  const say = (words: Words) => words[isEnglish ? 1 : 0];
  // Amounts are kept in whole fen: 1800 becomes ￥18.00.
  const yuan = (fen: number) => `￥${(fen / 100).toFixed(2)}`;
  // Escapes `name` but puts `value` in as it is, so a caller must escape any text it passes there,
  // as the draw does with the winner's name. Without `part` there is no bar; a `part` of 0 still
  // draws an empty one.
  const line = (name: string, value: string, part?: number) =>
    `<li><span>${escapeMarkup(name)}</span><b>${value}</b>${part === undefined ? '' : `<i style="--part:${part}%"></i>`}</li>`;

  function stateOf({ form, sent }: ShownForm): string {
    // An amount marks a red packet, which is described by its sum and number of shares until it is
    // sent.
    if (!sent && form.amount)
      return say([`${yuan(form.amount)}，${form.parts} 份`, `${yuan(form.amount)} in ${form.parts} parts`]);
    // Without a description, the options of the first question stand in, such as "A / B".
    if (!sent) return escapeMarkup(form.form_desc ?? form.questions?.[0]?.options.join(' / ') ?? '');
    // Answers are kept by user id, one for each viewer, so the keys count people.
    const people = Object.keys(sent.answers).length;
    const count = say([`${people} 人参与`, `${people} taking part`]);
    if (!sent.ended) return `<span class="on">${say(['进行中', 'Running'])}</span> · ${count}`;
    return kind === 'prize' ? say(['已开奖', 'Drawn']) : `${say(['已结束', 'Over'])} · ${count}`;
  }

  function figuresOf({ form, sent }: ShownForm): string {
    if (!sent) return '';
    const answers = Object.entries(sent.answers);
    // Falls back to the id for somebody who is not among the studio's viewers.
    const nameOf = (userId: string) => viewers[userId]?.nickname ?? userId;
    if (kind === 'prize')
      return `<ol>${answers.map(([userId]) => line(say(['中奖观众', 'Winner']), escapeMarkup(nameOf(userId)))).join('')}</ol>`;
    if (kind === 'red_packet') {
      const taken = answers.map(([userId, [fen = 0]]) => line(nameOf(userId), yuan(fen)));
      // What has not been taken yet: 1800 fen with one share of 700 leaves 1100, shown as ￥11.00.
      const left = (form.amount ?? 0) - sum(answers.map(([, [fen = 0]]) => fen));
      return `<ol>${taken.join('')}${line(say(['剩余', 'Left']), yuan(left))}</ol>`;
    }
    return (form.questions ?? [])
      .map(({ title, options }, question) => {
        const rows = options.map((option, choice) => {
          // An answer holds one option index for each question, in the order of the questions.
          const count = answers.filter(([, choices]) => choices[question] === choice).length;
          // The share of all who answered, or 0 before the first answer, where the division would
          // give NaN. Each is rounded by itself: three options with one vote each show 33% and add
          // up to 99.
          const part = answers.length ? Math.round((100 * count) / answers.length) : 0;
          return line(option, `${count} · ${part}%`, part);
        });
        return `${title && `<h3>${escapeMarkup(title)}</h3>`}<ol>${rows.join('')}</ol>`;
      })
      .join('');
  }

  function buttonOf({ form, sent }: ShownForm): string {
    const isRunning = sent && !sent.ended;
    // A running form without an end message gets no button: a red packet runs until its shares are
    // gone.
    if (isRunning && ended === undefined) return '';
    const [act, words]: [string, Words] = isRunning
      ? ['end', ['结束', 'End']]
      : ['send', sent ? ['再来一次', 'Once more'] : SEND[kind]];
    // The round is the one this page shows. The server compares it with the current one, so a
    // press on an outdated page changes nothing. The script uses the button's id to give the focus
    // back after it has replaced `main`, so the id must stay the same from one drawing to the
    // next.
    return `<form method="post"><input type="hidden" name="form" value="${form.form_id}"><input type="hidden" name="round" value="${sent?.round ?? 0}"><button id="${form.form_id}" name="act" value="${act}"${isRunning || sent ? ' class="plain"' : ''}>${say(words)}</button></form>`;
  }

  const rows = forms.map(
    (shown) =>
      `<li><header><div><h2>${escapeMarkup(shown.form.form_title)}</h2><small>${stateOf(shown)}</small></div>${buttonOf(shown)}</header>${figuresOf(shown)}</li>`,
  );
  // Sent along with every page, since the script needs this text just when the server can't be
  // asked for it.
  const lost = say(['网络异常，请重试', 'The server cannot be reached. Please try again.']);
  // Stands outside `main`, so the regular redrawing doesn't wipe a message that the teacher may
  // still be reading. It is there even without a problem, because the script writes into it; the
  // style hides it while empty.
  const notice = `<p class="problem" role="alert" data-lost="${lost}">${escapeMarkup(problem)}</p>`;
  return { title: say(TITLES[kind]), body: `${notice}<main><ul>${rows.join('')}</ul></main>` };
}
