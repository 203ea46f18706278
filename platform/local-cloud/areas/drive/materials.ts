/*
 * Creates the stored records of files and turns them into the records that clients get. The state
 * of a conversion is not stored: dealState works it out from ready_at, failed and page_count
 * against the world's clock at each reading. conversionRecord builds on that state to decide
 * whether pages, address and notes may be shown, and materialRecord merges its result with the
 * file's own details. newMaterial is the way in: it checks the fields and puts the record into
 * world.data.materials.
 */
import { randomUUID } from 'node:crypto';
import type { CloudRequest, CloudServices, FieldValue } from '../../contract';
import { MEDIA_NOTE, PROBLEMS } from '../../transcoding/problems';
import { isSlides, suffixOf } from '../../transcoding/transcoder';
import type { Material } from '../../world/model';
import type { World } from '../../world/world';
import { badFields } from '../support/refusals';

const KILOBYTE = 1024;

/** 0 waits, 1 at work, 2 ready, maybe with some of its pages only, 3 failed. */
export function dealState(material: Material, now: number): 0 | 1 | 2 | 3 {
  // The order matters: a failure stays hidden until its time has come. With ready_at 5000, the
  // answer at 4000 is 1 even for a failed file; from 5000 on it is 3 if failed, 2 with pages and
  // still 1 without. A ready_at of 0, newMaterial's default, gives 2 at once.
  if (!material.ready_at) return 2;
  if (now < material.ready_at) return 1;
  if (material.failed) return 3;
  return material.page_count ? 2 : 1;
}

function resultUrl(material: Material, origin: string): string {
  // The address decides whether the file is slides, and the name steps in when the address has no
  // suffix. The 'picture/' form is just a beginning: pageFiles expects a page such as 3.jpg after
  // it.
  const name = suffixOf(material.url) ? material.url : material.name;
  return `${origin}/local/pages/${material.id}/${isSlides(name) ? 'h5/index.html' : 'picture/'}`;
}

/** Why the file can't be used, or what its pages lack. */
function noteOf({ problem, pages_done, has_media }: Material): { zh: string; en: string } {
  // The problem comes before the note on media. A pages_done that is set puts a count in front,
  // such as "Only 1 page is there.", but without any note the result stays empty.
  const notes = [...(problem ? [PROBLEMS[problem]] : []), ...(has_media ? [MEDIA_NOTE] : [])];
  if (notes.length === 0) return { zh: '', en: '' };
  const zh = notes.map((note) => note.zh).join('；');
  const en = notes.map((note) => note.en).join('. ');
  if (pages_done === undefined) return { zh, en };
  return {
    zh: `只有 ${pages_done} 页可用：${zh}`,
    en: `Only ${pages_done} ${pages_done === 1 ? 'page is' : 'pages are'} there. ${en}`,
  };
}

/** How far the pages of a document are. */
export function conversionRecord(material: Material, { world, origin }: CloudServices) {
  const state = dealState(material, world.now());
  // State 2 alone is not enough, since a file with ready_at 0 has it without any pages. While the
  // state is 1 the note stays empty, so a failure does not show early there either.
  const hasPages = state === 2 && material.page_count > 0;
  const note = state > 1 ? noteOf(material) : { zh: '', en: '' };
  return {
    page_count: hasPages ? material.page_count : 0,
    pages_done: hasPages ? (material.pages_done ?? material.page_count) : 0,
    result_url: hasPages ? resultUrl(material, origin()) : '',
    resolution: hasPages ? material.resolution : '',
    err_msg_zh: note.zh,
    err_msg_en: note.en,
  };
}

export function materialRecord(material: Material, services: CloudServices, sizeInBytes: boolean) {
  const { world } = services;
  // A file outside any lesson finds none here and gets an empty class_name. A lesson that is found
  // must have its course in world.data.courses, or reading the title throws.
  const lesson = world.data.lessons[material.lesson_id];
  return {
    id: material.id,
    material_id: material.id,
    material_property: { file_id: material.file_id || material.id },
    file_name: material.name,
    file_url: material.url,
    file_size: sizeInBytes ? material.size_bytes : Math.round((material.size_bytes / KILOBYTE) * 100) / 100,
    state: 0,
    deal_state: dealState(material, world.now()),
    ...conversionRecord(material, services),
    task_id: material.ready_at ? `task_${material.id}` : '',
    class_name: lesson ? world.data.courses[lesson.class_id]!.title : '',
    upload_type: lesson && material.unionid ? 1 : 0,
  };
}

/**
 * canParse goes first because new URL throws on text it can't read. Other schemes, such as file:
 * or data:, are refused.
 */
const isWebAddress = (text: string) => URL.canParse(text) && /^https?:$/.test(new URL(text).protocol);

export function newMaterial(
  world: World,
  fields: Pick<Material, 'unionid' | 'name' | 'url' | 'size_bytes'> & Partial<Material>,
): Material {
  const name = fields.name.trim();
  if (!name) throw badFields('文件名不可为空', 'The file has no name');
  if (!isWebAddress(fields.url)) throw badFields('文件地址无效', 'The file has no valid address');
  // Written as a negation so that NaN is refused along with negative sizes; 0 is accepted.
  if (!(fields.size_bytes >= 0)) throw badFields('文件大小无效', 'The file size is no number');
  // The given fields replace the defaults, and the trimmed name replaces the given one. A field
  // passed as undefined would replace its default too, so callers must leave it out instead.
  const material: Material = {
    // It leads to the pages, which <img> elements get without a signature: nobody may guess it.
    id: `m_${randomUUID().replaceAll('-', '')}`,
    lesson_id: '',
    live_id: '',
    file_id: '',
    created_at: world.now(),
    ready_at: 0,
    failed: false,
    page_count: 0,
    resolution: '',
    ...fields,
    name,
  };
  world.data.materials[material.id] = material;
  return material;
}

/** One id or a list of them. */
export function idsOf(request: CloudRequest, ...names: string[]): string[] {
  // Reads all the given names, not just the first that is filled. Empty and non-string entries
  // drop out, while duplicates stay.
  return names
    .flatMap((name) => request.list(name))
    .filter((id: FieldValue): id is string => typeof id === 'string' && id !== '');
}
