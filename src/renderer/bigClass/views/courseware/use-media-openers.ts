import { onScopeDispose } from 'vue';
import { ImCustomMsgKinds as Kinds, ToolKindConstants as Tools } from '@classroom/constants';
import { useToolsModule } from '@classroom/store';
import { useClassroom } from '../../page';

/** Keeps who opened the video or the music before class, and so plays it: teachers and assistants tell each other. */
export function useMediaOpeners(): void {
  const { quorvoMsg } = useClassroom().services;
  const tools = useToolsModule();
  onScopeDispose(
    quorvoMsg.on(`getCustomMsg-${Kinds.COURSEWARE_BEFORE_CLASS_MSG}`, ({ data, userId }) => {
      const { courseWareType: key } = data;
      if (key === Tools.AUDIO || key === Tools.VIDEO) tools.commit('setToolUsedKey', { key, value: userId });
    }),
  );
}
