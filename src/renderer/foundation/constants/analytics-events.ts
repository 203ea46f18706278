/** Names under which the operator's analytics knows what people do. */
export const AnalyticsEventNames = {
  RAISE_HAND: 'ADM01004_raise_hand',
  SEND_MESSAGE: 'ADM01004_send_IM_message',
  UPLOAD_COURSEWARE: 'ADM01004_upload_courseware',
  OPEN_SCREEN_SHARING: 'ADM01004_open_screen_sharing',
  UPLOAD_PICTURE: 'ADM01004_click_upload_pic',
  ALLOW_ALL_TO_DRAW: 'ADM01004_all_authorize',
  MUTE_ALL: 'ADM01004_all_close_mike',
  PENCIL: 'ADM01004_click_pencil',
  STRAIGHT_LINE: 'ADM01004_click_straight',
  ARROW: 'ADM01004_click_arrow',
  RECTANGLE: 'ADM01004_click_rectangle',
  CIRCLE: 'ADM01004_click_circle',
  SEND_REWARD: 'ADM01004_send_reward',
  RANK_LIST: 'ADM01004_ranking_list',
  RESPONDER: 'ADM01004_responder',
  RANDOM_SELECT: 'ADM01004_random_choose',
  CAROUSEL: 'ADM01007_take_turns_on_stage',
  MULTI_SCREEN_SHARE: 'ADM01007_open_now',
  ENTER_LESSON: 'APP00003pc_watch_course',
  /** With `page_button`, the button's text. */
  CLICK_BUTTON: 'click_butt',
  USE_WHITEBOARD: 'use_whiteboard',
  VIEW_PAGE: 'view_page',
  VIEW_POPUP: 'view_butt',
} as const;
/**
 * The union of the values above, not of their keys: 'view_page' fits, 'VIEW_PAGE' does not. It
 * follows the object, so a new row needs no change here. Without `as const` there it would widen
 * to `string`, and a misspelt event name would no longer be noticed when types are checked.
 */
export type AnalyticsEventName = (typeof AnalyticsEventNames)[keyof typeof AnalyticsEventNames];
