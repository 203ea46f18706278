/*
 * Builds the entrance's services and holds them as read-only fields. Field initialisers make the
 * ones that need no outside data; the user service needs the store, so the constructor makes it.
 */
import { TinyEventEmitter } from '@foundation/utilities';
import type { EntranceStore } from '../store';
import { SensorsLogService, TechnicalSupportLog } from './analytics';
import { createCoursewareService } from './courseware-service';
import { LessonService } from './lesson-service';
import { UpdaterService } from './updater-service';
import { UserService } from './user-service';

/** The services of the entrance, made once when the page starts. */
export class EntranceServices extends TinyEventEmitter {
  readonly user: UserService;
  readonly lesson = new LessonService();
  readonly updater = new UpdaterService();
  readonly courseWareService = createCoursewareService();
  readonly sensorsLog = new SensorsLogService();
  /**
   * Must stay below sensorsLog: initialisers run from top to bottom, and this one reads that
   * field.
   */
  readonly technicalSupportLog = new TechnicalSupportLog(this.sensorsLog);

  constructor(store: EntranceStore) {
    super();
    this.user = new UserService(store);
  }
}
