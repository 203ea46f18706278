/*
 * Seeds the files of the first teacher's drive and the courseware of lessons and of one live. Rows
 * describe a file once and are reused for several owners; `toMaterial` makes a separate record
 * each time, and the spreads after it move the record from the drive to a lesson or live. With
 * `demoData` all equipped lessons get a full set, otherwise lesson 1001 gets just the handout.
 */
import { HOUR, MINUTE } from '../clock';
import type { Material } from '../model';
import { EQUIPPED_LESSONS } from './lessons';

type Row = [name: string, url: string, size: number, extra?: Partial<Material>];

const MEGABYTE = 1024 * 1024;
const OWNER = 'un_t1';

interface MaterialContext {
  now: number;
  /** Address of a file that ships with the server. */
  sample(name: string): string;
}

function toMaterial(id: string, [name, url, size_bytes, extra]: Row, created_at: number): Material {
  return {
    id,
    unionid: OWNER,
    lesson_id: '',
    live_id: '',
    file_id: '',
    name,
    url,
    size_bytes,
    created_at,
    ready_at: 0,
    failed: false,
    page_count: 0,
    resolution: '',
    ...extra,
  };
}

export function seedMaterials({ now, sample }: MaterialContext, demoData: boolean): Material[] {
  // For files that are shown page by page and are ready at once. The default resolution is that of
  // slides; the outline passes an upright one.
  const pages = (page_count: number, resolution = '1280x720') => ({ page_count, resolution, ready_at: now });
  const handout: Row = ['一元一次方程讲义.pdf', sample('handout.pdf'), 199_855, pages(3)];
  const fixed: Row[] = [
    handout,
    ['课前导入视频.mp4', sample('lesson.mp4'), 278_918],
    ['板书照片.jpg', sample('board.jpg'), 75_055],
  ];
  const slides: Row = ['行程问题专题.pptx', sample('slides.pptx'), 75_791, pages(5)];
  const outline: Row = ['期末复习提纲.docx', sample('outline.docx'), 10_229, pages(1, '1588x2246')];
  const music: Row = ['课间音乐.mp3', sample('music.mp3'), 98_055];
  // In the second row `ready_at` has to follow the spread of `pages`, which would otherwise reset
  // it to `now`. That file becomes ready two minutes after seeding, and the one after it has
  // failed.
  const demo: Row[] = [
    slides,
    [
      '几何画板课件.pptx',
      sample('slides.pptx'),
      21.6 * MEGABYTE,
      { ...pages(5), ready_at: now + 2 * MINUTE },
    ],
    [
      '损坏的旧课件.pptx',
      sample('broken.pptx'),
      2.1 * MEGABYTE,
      { ready_at: now, failed: true, problem: 'damaged' },
    ],
    outline,
    music,
    ['学生作品展示.jpg', sample('board.jpg'), 1.8 * MEGABYTE],
    ['单元测试卷（A 卷）.pdf', sample('handout.pdf'), 0.6 * MEGABYTE, pages(3)],
  ];
  // Each row is 7 hours older than the one before: `m_demo1` is 7 hours old, `m_demo10` 70.
  const drive = [...fixed, ...(demoData ? demo : [])].map((row, index) =>
    toMaterial(`m_demo${index + 1}`, row, now - (index + 1) * 7 * HOUR),
  );
  // The first file has no suffix, so the handout is `m_lesson1001` with or without demo data; the
  // next ones are `m_lesson1001_1`, `m_lesson1001_2` and so on.
  const courseware = (lessonId: string, rows: Row[]) =>
    rows.map((row, index) => ({
      ...toMaterial(`m_lesson${lessonId}${index ? `_${index}` : ''}`, row, now - (index + 1) * HOUR),
      unionid: '',
      lesson_id: lessonId,
    }));
  return [
    ...drive,
    ...(demoData
      ? [
          ...EQUIPPED_LESSONS.flatMap((id) => courseware(id, [...fixed, slides, outline, music])),
          // Uploaded in class, so its teacher may delete it there.
          {
            ...toMaterial('m_own1001', ['课堂练习.jpg', sample('board.jpg'), 75_055], now),
            lesson_id: '1001',
          },
        ]
      : courseware('1001', [handout])),
    { ...toMaterial('m_live1', handout, now - HOUR), unionid: '', live_id: 'live_1' },
  ];
}
