import { ImCustomMsgKinds as Kinds } from '@common/class-message-kinds';
import { useToolsModule } from '@classroom/store';
import type { ServicesRoot } from '../services-root';
import { tellRoom } from './tell-room';

interface Opened {
  key: string;
  /** Who has opened it. */
  user: string;
  token?: string;
}

/** The server and this client have it open: now everybody opens it. */
export function tellRandomSelect(services: ServicesRoot, opened: Opened): void {
  const { key } = opened;
  const tools = useToolsModule();
  const isWanted = () => tools.randomSelect.isOpen && tools.randomSelect.id === key;
  const isHeld = async () =>
    (await services.ToolService.getToolState()).list.some((tool) => tool.unique_key === key);
  const message = { type: Kinds.RANDOM_SELECT_MSG, data: { action: 'open', ...opened } } as const;
  void tellRoom(services, message, { isWanted, isHeld });
}
