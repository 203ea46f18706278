/*
 * Lists the beauty items a teacher can adjust, in groups, with the strengths they start from.
 * Templates bundle several parameters, single adjustments stand for one parameter each, and
 * filters name a colour table. The ids serve as keys of `Strengths`, and the group keys and most
 * ids also end up in stored settings, so renaming one loses what was saved under it.
 */
import type { TextKey } from '@foundation/language';

/** Strengths of 0 to 100 by the ids of the items. */
export type Strengths = Record<string, number>;

export interface BeautyItem {
  /**
   * For a single adjustment this is the plug-in's full parameter name; for a template it is only a
   * key of `Strengths` and never reaches the plug-in.
   */
  id: string;
  label: TextKey;
  /** Each parameter's value at full strength of the template. */
  parts?: Record<string, number>;
  /** Colour table of a filter. */
  lutImg?: string;
}

interface BeautyGroup {
  key: string;
  label: TextKey;
  /** One of its items takes the place of another. */
  isSingle: boolean;
  /**
   * Order matters: if several templates or filters have a strength, `parametersOf` takes the
   * first, and a stored filter without `lutImg` is read as the first of its group.
   */
  items: readonly BeautyItem[];
}

export const PARAMETER = 'beauty.param.';
/**
 * Serves three purposes: the parameter that carries a filter's strength, the key under which a
 * filter is stored, and the beginning of each filter's id.
 */
export const FILTER = `${PARAMETER}lut`;

const single = (name: string, label: TextKey): BeautyItem => ({ id: PARAMETER + name, label });
/**
 * The file name makes the id unique, as in `beauty.param.lutquorvolangman.png`, while the plug-in
 * receives the strength under `FILTER` and the file through its own path parameter.
 */
const filter = (label: TextKey, lutImg: string): BeautyItem => ({ id: FILTER + lutImg, label, lutImg });

/**
 * The names in `parts` lack the `PARAMETER` prefix, which `parametersOf` adds. Each has a matching
 * `single` in the groups below, so a part that the active template lacks still goes out with its
 * own value or 0 and doesn't linger from the template before.
 */
const TEMPLATES: BeautyItem[] = [
  {
    id: 'ziran',
    label: '自然',
    parts: { face_smooth: 60, face_tone: 30, cheek_slim: 50, wrinkle_smooth: 50 },
  },
  {
    id: 'qingxin',
    label: '清新',
    parts: {
      face_smooth: 70,
      face_tone: 50,
      face_ruddy: 30,
      eye_enlarge: 35,
      face_lift: 40,
      nose_narrow: 10,
      wrinkle_smooth: 20,
      eye_pouch_smooth: 40,
      nasolabial_smooth: 50,
      alar_size: 30,
    },
  },
  {
    id: 'zhigan',
    label: '质感',
    parts: {
      face_smooth: 40,
      face_ruddy: 60,
      face_lift: 40,
      cheek_slim: 60,
      nose_narrow: 20,
      eye_brighten: 40,
      wrinkle_smooth: 40,
      eye_pouch_smooth: 30,
      nasolabial_smooth: 40,
      alar_size: 20,
      lip_size: 20,
    },
  },
  {
    id: 'chunyu',
    label: '精致',
    parts: {
      face_smooth: 60,
      face_tone: 50,
      face_ruddy: 20,
      eye_enlarge: 40,
      face_lift: 40,
      cheek_slim: 40,
      chin_shape: 40,
      nose_narrow: 40,
      eye_brighten: 40,
      teeth_whiten: 40,
      wrinkle_smooth: 40,
      eye_pouch_smooth: 30,
      nasolabial_smooth: 40,
      alar_size: 20,
    },
  },
  {
    id: 'tianku',
    label: '甜酷',
    parts: {
      face_smooth: 50,
      face_tone: 20,
      face_ruddy: 70,
      eye_enlarge: 35,
      cheek_slim: 60,
      face_lift: 20,
      face_shorten: 20,
      nose_narrow: 10,
      eye_brighten: 20,
      eye_pouch_smooth: 30,
      nasolabial_smooth: 50,
      wrinkle_smooth: 50,
      alar_size: 30,
      nose_height: 10,
      lip_size: 20,
    },
  },
];

export const BEAUTY_GROUPS: readonly BeautyGroup[] = [
  { key: 'COMPREHENSIVE_BEAUTY', label: '一键美颜', isSingle: true, items: TEMPLATES },
  {
    key: 'SKIN_BEAUTY',
    label: '美肤',
    isSingle: false,
    items: [
      single('face_smooth', '磨皮'),
      single('face_tone', '美白'),
      single('face_ruddy', '红润'),
      single('wrinkle_smooth', '祛皱'),
      single('nasolabial_smooth', '法令纹'),
      single('eye_pouch_smooth', '祛眼袋'),
    ],
  },
  {
    key: 'SENSES_BEAUTY',
    label: '五官',
    isSingle: false,
    items: [
      single('face_lift', '瘦脸'),
      single('cheek_slim', '窄脸'),
      single('face_shorten', '短脸'),
      single('chin_shape', '下巴'),
      single('eye_enlarge', '大眼'),
      single('eye_brighten', '亮眼'),
      single('eye_span', '眼距'),
      single('eye_slant', '眼角度'),
      single('nose_narrow', '瘦鼻'),
      single('alar_size', '鼻翼'),
      single('nose_height', '鼻位置'),
      single('teeth_whiten', '白牙'),
      single('mouth_size', '嘴型'),
      single('lip_size', '嘴唇厚度'),
      single('hairline', '发际线'),
    ],
  },
  {
    key: 'FILTER_BEAUTY',
    label: '滤镜',
    isSingle: true,
    items: [
      filter('怀旧', 'quorvohuaijiu.png'),
      filter('清爽', 'quorvoqingshuang.png'),
      filter('浪漫', 'quorvolangman.png'),
      filter('唯美', 'quorvoweimei.png'),
      filter('纯真', 'quorvochunzhen.png'),
    ],
  },
];

/** Strength of an item that the teacher has not changed. */
const USUAL_STRENGTHS: Strengths = { ziran: 70, qingxin: 70, zhigan: 80, chunyu: 80, tianku: 80 };
const USUAL_FILTER = 50;
/**
 * Any id outside the table gets 50, which covers the filters without listing them; a new template
 * needs its own entry to start elsewhere.
 */
export const usualStrength = (id: string): number => USUAL_STRENGTHS[id] ?? USUAL_FILTER;
export const USUAL_BEAUTY: Strengths = { ziran: usualStrength('ziran') };
