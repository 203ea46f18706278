import { publicClassReport } from '@foundation/reports';

/** Tells the operator how a step on the way to the live ended: "join_live_success" or "join_live_failure". */
export async function reportedStep<Answer>(step: string, request: Promise<Answer>): Promise<Answer> {
  const topic = 'startLive:coreAPI';
  try {
    const content = await request;
    publicClassReport({ key: `${step}_success`, topic, content });
    return content;
  } catch (error) {
    publicClassReport({ key: `${step}_failure`, topic, error });
    throw error;
  }
}
