/** Forms that teachers of a live can send to their viewers; the names of the first fields are the wire's. */
export interface PreparedForm {
  form_id: string;
  form_title: string;
  form_desc?: string;
  /** Each is answered by one of its options. */
  questions?: { title: string; options: string[] }[];
  /** Of a red packet: fen, and how many get a part of them. */
  amount?: number;
  parts?: number;
}

const PACE = ['刚刚好', '有点快', '有点慢'];

export const VOTES: PreparedForm[] = [
  {
    form_id: 'v_1',
    form_title: '这道题你会先做哪一步？',
    questions: [{ title: '', options: ['设未知数', '画线段图', '找等量关系'] }],
  },
  { form_id: 'v_2', form_title: '今天的节奏怎么样？', questions: [{ title: '', options: PACE }] },
];

export const QUESTIONNAIRES: PreparedForm[] = [
  {
    form_id: 'q_1',
    form_title: '课后小调查',
    form_desc: '三个问题，一分钟填完',
    questions: [
      { title: '今天的内容难不难？', options: ['很轻松', '刚好', '有点难'] },
      { title: '讲课的速度', options: PACE },
      { title: '下次还来吗？', options: ['一定来', '看时间', '不来了'] },
    ],
  },
  {
    form_id: 'q_2',
    form_title: '下次想听什么',
    form_desc: '选一个你最感兴趣的专题',
    questions: [{ title: '专题', options: ['行程问题', '工程问题', '打折与利润', '几何辅助线'] }],
  },
];

export const PRIZES: PreparedForm[] = [
  { form_id: 'p_1', form_title: '错题本一本' },
  { form_id: 'p_2', form_title: '一对一答疑一次' },
];

export const RED_PACKETS: PreparedForm[] = [
  { form_id: 'r_1', form_title: '认真听课，大吉大利', amount: 6600, parts: 10 },
  { form_id: 'r_2', form_title: '答对有奖', amount: 1800, parts: 2 },
];
