export const VirtualBackground = {
  /** Stored in place of a picture: blur the room. */
  BLUR: 'falsification',
  IMAGE_EXTENSIONS: ['jpeg', 'jpg', 'png'],
  DEFAULT_IMAGES: ['00', '01', '02', '03', '04', '05', '06'].map((number) => `${number}_virtual.jpeg`),
  MAXIMUM_BYTES: 10_485_760,
} as const;
