/*
 * Answers the requests for personal file drives and lesson courseware: listing, uploading,
 * renaming, deleting and measuring used space. The records live in world.data.materials, which
 * both kinds of file share; unionid ties one to a person's drive and lesson_id to a lesson. An
 * upload passes through register, which checks the right and the space, stores the record with
 * newMaterial and hands it to the transcoder. Changes to a stored file first go through findOwn.
 * The transcoder also serves the page addresses, is resumed at set-up and after a reset of the
 * world, and gives the area its close.
 */
import { isOwnRoleStaff, isOwnRoleStudent } from '@common/roles';
import type { AreaFactory, CloudRequest } from '../../contract';
import { transcoderOf } from '../../transcoding/transcoder';
import type { Lesson, Material } from '../../world/model';
import { ownLesson, rolesOf } from '../support/lesson-records';
import { contains, pageOf } from '../support/paging';
import { badFields, noRight, notThere } from '../support/refusals';
import { idsOf, materialRecord, newMaterial } from './materials';
import { pageFiles } from './page-files';
import { find } from '../../world/find';
import { teaches } from '../../world/teaches';

const KILOBYTE = 1024;
const MEGABYTE = 1024 * KILOBYTE;
/**
 * 20 × 1024 MB. The refusal in checkSpace spells the same limit out as 20 GB, so the two must
 * change together.
 */
const CAPACITY_MB = 20480;

/** Personal file drives and the courseware of lessons. */
export const drive: AreaFactory = (services) => {
  const { world } = services;
  const transcoder = transcoderOf(services);
  transcoder.resume();
  world.onReset(() => transcoder.resume());

  const newestFirst = (one: Material, other: Material) => other.created_at - one.created_at;
  // Selects by person alone, so a file uploaded into a lesson also shows in its uploader's drive
  // and counts towards their space.
  const driveOf = (unionid: string) =>
    Object.values(world.data.materials).filter((material) => material.unionid === unionid);
  // Summed anew from the stored records at each call, so there is no counter to keep in step with
  // uploads and deletions.
  const usedMegabytes = (unionid: string) =>
    driveOf(unionid).reduce((sum, { size_bytes }) => sum + size_bytes, 0) / MEGABYTE;

  function checkSpace(unionid: string, bytes: number): void {
    // Exactly 20480 MB still fits. A size that is NaN gets past this comparison and is refused
    // later, by newMaterial.
    if (usedMegabytes(unionid) + bytes / MEGABYTE > CAPACITY_MB) {
      throw badFields('我的文件盘最多存储20GB文件', 'Your drive holds 20 GB at most');
    }
  }

  /** The client shows its unfinished uploads before ours, so they shift the pages. */
  function listDrive(request: CloudRequest) {
    const found = driveOf(request.unionid())
      .filter(({ name }) => contains(name, request.text('keyword')))
      .sort(newestFirst);
    // Page and size are raised to at least 1, so neither a zero nor a negative number can turn the
    // slice around.
    const size = Math.max(1, request.number('page_size', 8));
    const before = (Math.max(1, request.number('page', 1)) - 1) * size;
    const unfinished = Math.max(0, request.number('upload_num'));
    // With 3 unfinished uploads and 8 to a page, page 1 takes rows 0 to 4 and page 2 rows 5 to 12,
    // so no row is lost or shown twice. With 10 unfinished, page 1 gets none of ours and page 2
    // starts at row 0 with six. Without the lower bound of 0, slice would count negative positions
    // from the end.
    const start = Math.max(0, before - unfinished);
    const end = Math.max(0, before + size - unfinished);
    // Anything but '1' gets bytes; '1' gets kilobytes with two decimals, as in the lists of
    // lessons.
    const sizeInBytes = request.text('is_bind_phone') !== '1';
    return {
      list: found.slice(start, end).map((row) => materialRecord(row, services, sizeInBytes)),
      total: found.length,
    };
  }

  /** Its documents are the teaching side's: students see on the board what is shown to them. */
  function taughtLesson(request: CloudRequest): Lesson {
    const { lesson, roles } = ownLesson(world, request);
    // Someone with a further role beside a student's gets through. An empty list of roles is
    // refused, because every holds for it.
    if (roles.every(isOwnRoleStudent)) throw noRight();
    return lesson;
  }

  function listLesson(request: CloudRequest) {
    const lesson = taughtLesson(request);
    const found = Object.values(world.data.materials)
      .filter(({ lesson_id }) => lesson_id === lesson.id)
      .sort(newestFirst);
    const page = pageOf(found, request.number('page', 1), request.number('page_size', 8));
    return {
      list: page.map((row) => materialRecord(row, services, false)),
      total: found.length,
    };
  }

  /** Files may be changed by their owner and by the teaching side of their lesson. */
  function findOwn(request: CloudRequest, id: string): Material {
    // An unknown id is refused as missing before rights are looked at. A file whose lesson_id
    // leads to no lesson has no teaching side, which leaves just its owner.
    const unionid = request.unionid();
    const material = find(world.data.materials, id);
    if (!material) throw notThere('文件不存在', 'There is no such file');
    const lesson = world.data.lessons[material.lesson_id];
    const isStaff = lesson && rolesOf(lesson, unionid).some(isOwnRoleStaff);
    if (material.unionid !== unionid && !isStaff) throw noRight();
    return material;
  }

  function remove(request: CloudRequest): object {
    const ids = idsOf(request, 'material_id', 'ids', 'id');
    if (!ids.length) throw badFields('请选择要删除的文件', 'Choose the files to delete');
    // The map checks the whole list before forEach deletes anything, so one unknown or foreign id
    // refuses the request with no file gone.
    ids.map((id) => findOwn(request, id)).forEach(transcoder.delete);
    return {};
  }

  function rename(request: CloudRequest): object {
    // Trimmed before the check, so a title of blanks counts as empty. The stored record is then
    // changed in place; material_id wins over id when both are sent.
    const title = request.text('title').trim();
    if (!title) throw badFields('文件名不可为空', 'The name must not be empty');
    findOwn(request, request.text('material_id') || request.text('id')).name = title;
    return {};
  }

  /** Files for the drive name a class that does not exist. */
  const lessonOfUpload = (request: CloudRequest): string =>
    find(world.data.lessons, request.text('lesson_id')) ? taughtLesson(request).id : '';

  /** Each document takes its turn at the conversion, so students have none. */
  function register(fields: Parameters<typeof newMaterial>[1]): object {
    // Right, space and newMaterial's own checks come in this order, and each throws before
    // anything is stored. The transcoder starts last, as it needs the stored record.
    if (!teaches(world, fields.unionid)) throw noRight();
    checkSpace(fields.unionid, fields.size_bytes);
    transcoder.start(newMaterial(world, fields));
    return {};
  }

  return {
    routes: {
      'user/qv.big_class.user.courseware_list': (request) =>
        request.text('lesson_id') ? listLesson(request) : listDrive(request),
      'user/qv.big_class.user.upload_courseware': (request) => {
        // material_size comes in kilobytes here: 1.5 becomes 1536 bytes. If it is missing, the
        // product is NaN and newMaterial refuses it. The other upload route passes its file_size
        // on as bytes.
        const { title, url, material_size, material_property } = request.record('data');
        const property = typeof material_property === 'object' ? material_property : {};
        return register({
          unionid: request.unionid(),
          name: String(title ?? ''),
          url: String(url ?? ''),
          size_bytes: Math.round(Number(material_size) * KILOBYTE),
          file_id: 'file_id' in property ? String(property.file_id) : '',
        });
      },
      'courseware/qv.big_class.class.create_transcode': (request) =>
        register({
          unionid: request.unionid(),
          name: request.text('file_name'),
          url: request.text('file_url'),
          size_bytes: request.number('file_size'),
          lesson_id: lessonOfUpload(request),
        }),
      'user/qv.big_class.user.del_courseware': remove,
      'courseware/qv.big_class.class.del_courseware': remove,
      'user/qv.big_class.user.edit_courseware': rename,
      'user/qv.big_class.user.courseware_update_name': rename,
      'user/qv.big_class.user.get_material_summary': (request) => {
        // Rounded to thousandths of a megabyte: 1,500,000 bytes give 1.431, which leaves 20478.569
        // available.
        const used = Math.round(usedMegabytes(request.unionid()) * 1000) / 1000;
        return { use_capacity: used, available_capacity: CAPACITY_MB - used, own_capacity: CAPACITY_MB };
      },
      'courseware/qv.big_class.class.list_ware': listLesson,
      'courseware/qv.big_class.transcoding_result.search_all': (request) =>
        materialRecord(findOwn(request, request.text('id')), services, false),
    },
    raw: [pageFiles(transcoder)],
    close: transcoder.close,
  };
};
