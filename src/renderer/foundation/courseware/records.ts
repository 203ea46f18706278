/** Wire records of the drive and of a lesson's courseware. */

export interface MaterialRecord {
  title: string;
  url: string;
  /** KB. */
  material_size: number;
  material_property: { file_id: string; width?: number; height?: number; length?: number };
}

export interface ListedFile {
  id?: string;
  material_id?: string;
  file_id?: string;
  file_name: string;
  file_url: string;
  /** KB with a bound phone, bytes without. */
  file_size: number;
  /** Anything but 0: not to be used. */
  state: number;
  /** 0 or 1 transcoding, 2 done, 3 failed. */
  deal_state: number;
  page_count: number;
  /** Of a document that is being converted. */
  pages_done?: number;
  /** Why it couldn't be converted, or what its pages lack. */
  err_msg_zh?: string;
  err_msg_en?: string;
  result_url: string;
  resolution: string;
  task_id: string;
  material_property?: { file_id?: string };
  /* Courseware of a lesson. */
  /** The course that it belongs to. */
  class_name?: string;
  /** 1: uploaded in a class, whose teachers may delete it. */
  upload_type?: number;
}

export interface ListedFiles {
  list: ListedFile[];
  total: number;
}

/** MB. */
export interface DriveSummary {
  use_capacity: number;
  available_capacity: number;
  own_capacity: number;
}
