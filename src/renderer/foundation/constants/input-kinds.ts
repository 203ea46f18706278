/** `inputType` of the input events that the chat reacts to. */
export const ChatInputKinds = {
  INSERT_TEXT: 'insertText',
  BACKSPACES: 'deleteContentBackward',
  CTRL_V: 'insertFromPaste',
} as const;
