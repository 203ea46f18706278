/*
 * Keeps the choice within one kind of material and carries out what is done with it: sending into
 * the chat, deleting and uploading. The rows come from useMaterialList, while the choice is a list
 * of ids that is matched with the present rows on each change. A row that disappears, even through
 * another teacher, therefore leaves the selection by itself. Sending and deleting wait for their
 * request to succeed before they touch the choice or the rows. Everything is returned as one
 * reactive object, so refs are read from it without .value.
 */
import { computed, reactive, ref } from 'vue';
import { carryOut } from '@foundation/http';
import { t } from '@foundation/language';
import { publicClassReport } from '@foundation/reports';
import { isConfirmed, toast, useSubmit } from '@foundation/ui';
import { usePublicClass } from '../../page';
import { materialCommands, ownLive } from '../../services/api';
import { keepingIds } from '../../services/chat/cards';
import { MATERIAL_RULES, type MaterialKind } from '../../services/uploads/material-kinds';
import { isSendable, materialOf, messageOf, noticeOf, type Material } from '../../services/uploads/materials';
import { listedMaterials } from '../../services/uploads/registration';
import { useRoomModule } from '../../store';
import { useMaterialList } from './use-material-list';

const SOUND = 0;
const FILM = 1;

/**
 * Commands differ in the name of the id and in what goes with it: pictures need the room and a
 * list of ids, and sound and film share one command that tells them apart by type.
 */
const DELETIONS: Record<MaterialKind, (id: string) => Promise<unknown>> = {
  file: (file_id) => materialCommands.deleteFile({ file_id, ...ownLive() }),
  image: (id) =>
    materialCommands.deletePics({ serverIdArr: [id], roomId: useRoomModule().roomInfo.group_id }),
  audio: (audio_id) => materialCommands.deleteMaterial({ audio_id, ...ownLive(), type: SOUND }),
  video: (video_id) => materialCommands.deleteMaterial({ video_id, ...ownLive(), type: FILM }),
};

/** The server marks what has been in the chat. */
const MARKS: Partial<Record<MaterialKind, (id: string) => Promise<unknown>>> = {
  // Sound and film have no entry here, so sendOne skips the mark for them.
  file: (file_id) => materialCommands.changeMaterialFileSendState({ file_id }),
  image: (serverId) =>
    materialCommands.changeSendStatus({ roomId: useRoomModule().roomInfo.group_id, serverId }),
};

const SENT_LOGS: Partial<Record<MaterialKind, string>> = {
  file: '客户端-素材中心-发送',
  image: 'web/客户端-素材中心-发送',
};

/** One tab of the library: its materials, which of them are chosen, and what is done with these. */
export function useMaterials(kind: MaterialKind) {
  const { services, ipc } = usePublicClass();
  const { quorvoTim, quorvoErrorReport, sensorsLogService, materials: uploads } = services;
  const list = useMaterialList(kind);
  const rules = MATERIAL_RULES[kind];

  /* Choice: by id, in the order in which it was made */

  const chosen = ref<string[]>([]);
  // Goes through the ids first and the rows second, which keeps the order of choosing: with rows
  // A, B, C and the choice C, A it gives C, A. An id without a sendable row gives nothing.
  const selected = computed(() =>
    chosen.value.flatMap((id) => list.rows.value.filter((row) => row.id === id && isSendable(row))),
  );
  const isChosen = ({ id }: Material) => chosen.value.includes(id);
  const unchoose = (id: string) => (chosen.value = chosen.value.filter((other) => other !== id));
  // Measured against all rows, including those that can't be sent: one sound still transcoding
  // keeps it false.
  const isAllChosen = computed(
    () => selected.value.length > 0 && selected.value.length === list.rows.value.length,
  );

  function toggle(material: Material): void {
    // Taking back comes first and has no condition; being sendable matters just for adding.
    if (isChosen(material)) unchoose(material.id);
    else if (isSendable(material)) chosen.value = [...chosen.value, material.id];
  }
  function toggleAll(): void {
    // selected holds sendable rows alone, so equal lengths mean that all of these are chosen and
    // the press clears them. With none sendable both are 0, and the choice ends up empty.
    const sendable = list.rows.value.filter(isSendable);
    chosen.value = selected.value.length === sendable.length ? [] : sendable.map(({ id }) => id);
  }

  /* Into the chat */

  const sendWithId = keepingIds();

  async function sendOne(material: Material): Promise<void> {
    const message = messageOf(material);
    quorvoErrorReport.report({ api_url: `send_${kind}_msg`, api_msg: message });
    await sendWithId(material.id, (comment_id) => quorvoTim.sendNormalIm({ ...message, comment_id }));
    // Reached only if the message was sent; a failure above leaves the material chosen for the
    // next attempt.
    unchoose(material.id);
    // Not awaited, and a failure is merely logged: the message is in the chat already, and the
    // next material shouldn't wait for the mark.
    MARKS[kind]?.(material.id).catch(ipc.logFailure);
  }

  /** One after another, so that the chat has them in this order. Files that have not arrived stay chosen. */
  const { loading: isSending, submit: send } = useSubmit(
    async () => {
      if (selected.value.length === 0) {
        toast.error(t(rules.nothingChosen));
        return;
      }
      const log = SENT_LOGS[kind];
      if (log) sensorsLogService.click(log);
      // The loop keeps the array it began with, although unchoose makes selected compute a new one
      // each time. The first failure ends it: if A fails in C, A, B, then C has arrived while A
      // and B stay chosen.
      for (const material of selected.value) await sendOne(material);
      toast.success(t('l_sendSuccess'));
    },
    (error) => {
      publicClassReport({ typeName: 'common_active', content: '素材库im发送失败', error });
      toast.error(t('l_materialFail'));
    },
  );

  /* Out of the library */

  /** Ids of materials that are being deleted and fade out. */
  const leaving = ref<string[]>([]);

  async function remove(material: Material): Promise<void> {
    const { id, name: message } = material;
    // A material without a name is shown by its picture in the question, or by its address if it
    // has none.
    const picture = message ? '' : material.picture || material.address;
    if (!(await isConfirmed({ title: t('l_deleteMaterial'), message, picture, type: 'error' }))) return;
    // Lets carryOut find out from a fresh list whether the deletion took effect. A material that
    // is still listed gives undefined, not false.
    const isGone = async () => {
      const listed = await listedMaterials(kind, ownLive().alive_id);
      return listed.every((record) => materialOf(kind, record)?.id !== id) || undefined;
    };
    leaving.value = [...leaving.value, id];
    try {
      await carryOut(() => DELETIONS[kind](id), isGone);
      // Looked up before the drop, after which it would be -1. It is -1 as well if another
      // teacher's notice has removed the row meanwhile.
      const index = list.rows.value.findIndex((row) => row.id === id);
      list.drop(id);
      toast.success(t('deleteSuccessMsg'));
      // Told after the deletion has succeeded, with the place that the row had here.
      uploads.tell({ ...noticeOf('delete', material), index });
    } catch (error) {
      ipc.consoleLog(error, 'warn');
      toast.error(t('deleteFailedMsg'));
    } finally {
      leaving.value = leaving.value.filter((other) => other !== id);
    }
  }

  function upload(files: readonly File[]): void {
    uploads.start(kind, files);
  }

  return reactive({
    kind,
    rules,
    ...list,
    uploads: computed(() => uploads.shown.filter((shown) => shown.kind === kind)),
    selected,
    isChosen,
    isAllChosen,
    toggle,
    toggleAll,
    isSending,
    send,
    leaving,
    remove,
    upload,
  });
}

/**
 * Derived from the returned object, so refs appear in it as plain values.
 */
export type Materials = ReturnType<typeof useMaterials>;
