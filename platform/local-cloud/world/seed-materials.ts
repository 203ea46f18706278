/*
 * Builds the teacher's drive and the courseware of lesson 1001 from short rows. Each row passes
 * through `toMaterial`, which fills in defaults, while ids and ages follow from the position in
 * the list. The `demoData` switch adds further rows, among them one that is not ready yet and one
 * that failed.
 */
import { HOUR, MINUTE } from './clock';
import type { Material } from './model';

type Row = [name: string, url: string, size: number, extra?: Partial<Material>];

const MEGABYTE = 1024 * 1024;
const OWNER = 'un_t1';

export interface MaterialContext {
  now: number;
  /** Address of a file that ships with the server. */
  sample(name: string): string;
}

/**
 * `extra` is spread last so that a row can replace defaults such as `ready_at` or `failed`.
 */
function toMaterial(id: string, [name, url, size_bytes, extra]: Row, created_at: number): Material {
  return {
    id,
    unionid: OWNER,
    lesson_id: '',
    file_id: '',
    name,
    url,
    size_bytes,
    created_at,
    ready_at: 0,
    failed: false,
    page_count: 0,
    ...extra,
  };
}

export function seedMaterials({ now, sample }: MaterialContext, demoData: boolean): Material[] {
  const handout: Row = [
    '一元一次方程讲义.pdf',
    sample('handout.pdf'),
    186_204,
    { page_count: 3, ready_at: now },
  ];
  const fixed: Row[] = [
    handout,
    ['课前导入视频.mp4', sample('lesson.mp4'), 412_000],
    ['板书照片.jpg', sample('board.jpg'), 96_000],
  ];
  const demo: Row[] = [
    ['行程问题专题.pptx', sample('handout.pdf'), 8.4 * MEGABYTE, { page_count: 12, ready_at: now }],
    ['期末复习提纲.docx', sample('handout.pdf'), 0.3 * MEGABYTE, { page_count: 4, ready_at: now }],
    ['课间音乐.mp3', sample('music.mp3'), 120_000],
    [
      '几何画板课件.pptx',
      sample('handout.pdf'),
      21.6 * MEGABYTE,
      { page_count: 20, ready_at: now + 3 * MINUTE },
    ],
    ['损坏的旧课件.ppt', sample('handout.pdf'), 2.1 * MEGABYTE, { ready_at: now, failed: true }],
    ['学生作品展示.png', sample('board.jpg'), 1.8 * MEGABYTE],
    ['单元测试卷（A 卷）.pdf', sample('handout.pdf'), 0.6 * MEGABYTE, { page_count: 4, ready_at: now }],
  ];
  // Position decides id and age: the first row is `m_1`, 7 hours old, the third `m_3`, 21 hours
  // old. Inserting a row renumbers all that follow.
  const drive = [...fixed, ...(demoData ? demo : [])].map((row, index) =>
    toMaterial(`m_${index + 1}`, row, now - (index + 1) * 7 * HOUR),
  );
  const courseware = toMaterial('m_lesson1001', handout, now - HOUR);
  return [...drive, { ...courseware, unionid: '', lesson_id: '1001' }];
}
