import { publicClassReport } from '@foundation/reports';

/** Reports to the server which member brought which onto the stage, or off it. */
export function report(key: string, from_user_id: string, to_user_id: string, desc: string): void {
  publicClassReport({ topic: 'videoCall', key, params: { from_user_id, to_user_id, desc } });
}
