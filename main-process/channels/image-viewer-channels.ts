import type { Client } from '../client';
import { centreOver } from '../windows/geometry';
import type { ChannelPart } from '../channel-part';

/** One viewer for the life of a public class, shown over it for each picture. */
export function imageViewerChannels({ windows }: Client): ChannelPart {
  return {
    messages: {
      async showImgViewer() {
        const viewer = windows.get('imgViewer');
        const room = windows.get('publicClass');
        if (!viewer || !room) return;
        await viewer.setBounds(centreOver(room.getBounds(), viewer.getBounds()));
        await viewer.show();
      },
      closeImgViewer: () => windows.get('imgViewer')?.hide(),
    },
    requests: { registerGetImgViewerId: () => windows.get('imgViewer')?.contentId },
  };
}
