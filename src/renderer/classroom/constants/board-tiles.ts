/** How videos stand on the board. Wire value `on_board_mode`. */
export const OnBoardMode = { adaptive: 0, free: 1 } as const;
export type OnBoardMode = (typeof OnBoardMode)[keyof typeof OnBoardMode];

export interface BoardPlacement {
  mode?: OnBoardMode;
  /** A record, or its JSON text. */
  dragData?: unknown;
}

/** Wire value `dragAction`: what a drag did with a video. */
export const DropTarget = { toPlatform: 1, toBoard: 2, outsideNormalDrag: 4 } as const;
export type DropTarget = (typeof DropTarget)[keyof typeof DropTarget];

export const MOST_ON_BOARD = 6;
export const FREE_TILE_SIZE = { width: 400, height: 225 } as const;
export const MINIMUM_TILE_SIZE = { width: 224, height: 126 } as const;
