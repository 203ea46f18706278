/** What teachers of the equipped demo live can send to their viewers. */

export const VOTES = [
  {
    form_id: 'v_1',
    form_title: '这道题你会先做哪一步？',
    form_option: ['设未知数', '画线段图', '找等量关系'],
  },
  { form_id: 'v_2', form_title: '今天的节奏怎么样？', form_option: ['刚刚好', '有点快', '有点慢'] },
];

/**
 * Unlike the votes, whose choices stand in `form_option`, these rows carry a title and a
 * description but no options.
 */
export const QUESTIONNAIRES = [
  { form_id: 'q_1', form_title: '课后小调查', form_desc: '三个问题，一分钟填完' },
  { form_id: 'q_2', form_title: '下次想听什么', form_desc: '选一个你最感兴趣的专题' },
];

export const PRIZES = [
  { form_id: 'p_1', form_title: '错题本一本' },
  { form_id: 'p_2', form_title: '一对一答疑一次' },
];

/**
 * `amount` is in fen: 6600 makes 66 yuan, 1800 makes 18 yuan.
 */
export const RED_PACKETS = [
  { form_id: 'r_1', form_title: '认真听课，大吉大利', amount: 6600 },
  { form_id: 'r_2', form_title: '答对有奖', amount: 1800 },
];
