/*
 * Takes in problem feedback and the log, error and analytics lines of the clients. Feedback is
 * kept in world.data.feedback, where its sender can read and change it, and is also written to
 * reports.jsonl; the other reports go to that file alone. The named reports share one handler that
 * keeps whatever fields arrive and answers with an empty object. Two addresses need answers in a
 * form of their own and are therefore served as raw handlers.
 */
import { join } from 'node:path';
import type { AreaFactory, CloudRequest } from '../contract';
import { sendJson } from '../http/answer';
import { decodeFields } from '../http/form';
import { sendBody } from '../http/page';
import { badFields, notThere } from './support/refusals';
import { openReportFile } from './support/report-file';
import { find } from '../world/find';

/**
 * Sent whole for the language of the request. Both languages list the same problems in the same
 * order, so a change to one belongs in the other at the same position.
 */
const QUESTIONS = {
  zh: {
    alive: [
      '无法进入直播间',
      '画面卡顿或模糊',
      '听不到声音或有杂音',
      '课件无法打开',
      '连麦失败',
      '聊天消息发不出去',
    ],
    big_class: [
      '无法进入教室',
      '学生看不到我',
      '听不到学生声音',
      '白板无法书写',
      '课件加载失败',
      '屏幕共享异常',
    ],
  },
  en: {
    alive: [
      'Cannot enter the live room',
      'Video freezes or is blurred',
      'Sound is missing or noisy',
      'Courseware does not open',
      'Connecting fails',
      'Messages are not sent',
    ],
    big_class: [
      'Cannot enter the classroom',
      'Students cannot see me',
      'I cannot hear the students',
      'Whiteboard does not work',
      'Courseware does not load',
      'Screen sharing fails',
    ],
  },
};

/**
 * Decoded once at load and shared by the answers to /error_report.
 */
const EMPTY_PICTURE = Buffer.from('R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7', 'base64');
/** Clients take 400 characters; addresses of pictures come on top. */
const LONGEST_FEEDBACK = 10_000;
/** Of one person. The file of the reports has the older ones, too. */
const MOST_FEEDBACK = 100;

/** Problem feedback, logs, KPI and analytics lines. */
export const feedback: AreaFactory = ({ world, dataFolder, log }) => {
  // Opened once for the area, so reports and the lines of /error_report go through the same keep.
  // Its messages end up in the log as warnings.
  const keep = openReportFile(join(dataFolder, 'reports.jsonl'), (text) => log('warn', text));

  function report(request: CloudRequest): object {
    // The time comes from the world's clock, as created_at does, and not from the machine's.
    keep({ time: new Date(world.now()).toISOString(), path: request.path, ...request.fields });
    return {};
  }

  function findFeedback(request: CloudRequest) {
    const found = find(world.data.feedback, request.text('id'));
    // A record with a unionid is found just for the session of that person; one without is found
    // for any request with its id. A foreign record gets the same refusal as a missing one, so the
    // answer doesn't reveal that it exists.
    if (!found || (found.unionid && found.unionid !== world.sessionOwner(request.token)))
      throw notThere('反馈不存在', 'There is no such feedback');
    return found;
  }

  function textsOf(request: CloudRequest) {
    const [content, origin_type] = [request.text('content'), request.text('origin_type')];
    // Both texts count together: 9,000 and 1,000 characters pass, one more is refused. An update
    // is measured in the same way, though it stores the content alone.
    if (content.length + origin_type.length > LONGEST_FEEDBACK)
      throw badFields('反馈内容过长', 'This feedback is too long');
    return { content, origin_type };
  }

  function dropOld(unionid: string): void {
    // With 103 records the slice holds the first three, and with 100 or fewer it is empty. This
    // counts on older records coming first: Object.values gives whole-number keys in ascending
    // order, so the ids must keep rising.
    const own = Object.values(world.data.feedback).filter((record) => record.unionid === unionid);
    for (const { id } of own.slice(0, -MOST_FEEDBACK)) delete world.data.feedback[id];
  }

  return {
    routes: {
      'log/qv.big_class.common.question': ({ language }) => QUESTIONS[language],
      'log/qv.big_class.user.feedback_add': (request) => {
        // Measured before an id is drawn or anything stored, so a text that is too long leaves no
        // trace. dropOld runs after the new record is in, which therefore counts among the 100.
        const texts = textsOf(request);
        const id = String(world.nextId());
        const unionid = world.sessionOwner(request.token);
        world.data.feedback[id] = { id, unionid, ...texts, created_at: world.now() };
        dropOld(unionid);
        report(request);
        return { id };
      },
      'log/qv.big_class.user.get_feedback': (request) => {
        // Picks the fields to send, so unionid and created_at stay here. The client gets a list
        // even though there is one record.
        const { id, content, origin_type } = findFeedback(request);
        return [{ id, content, origin_type }];
      },
      'log/qv.big_class.user.feedback_update': (request) => {
        // Changes the stored record in place and leaves origin_type as it was. No line is added to
        // the file of the reports, which still has the first wording.
        findFeedback(request).content = textsOf(request).content;
        return {};
      },
    },
    reports: {
      'log/qv.big_class.check_result.report': report,
      'log/qv.big_class.main_action.record': report,
      'log/qv.big_class.error.report': report,
      'log/qv.big_class.log.error_report': report,
      'report/alive_information': report,
      'local/analytics': report,
      'local/monitor': report,
      'v1/learnRecord/pushData': report,
    },
    raw: [
      (_request, response, address) => {
        // Each call draws a new id, so asking twice gives two channels.
        if (address.pathname === '/v1/learnRecord/getChannelId') {
          // This service has an envelope of its own.
          sendJson(response, { code: 200, msg: 'ok', data: { channelId: String(world.nextId()) } });
          return true;
        }
        if (address.pathname !== '/error_report') return false;
        // The fields are read from the query of the address, not from a body.
        keep({
          time: new Date(world.now()).toISOString(),
          path: 'error_report',
          ...decodeFields(address.searchParams),
        });
        sendBody(response, 'image/gif', EMPTY_PICTURE);
        return true;
      },
    ],
  };
};
