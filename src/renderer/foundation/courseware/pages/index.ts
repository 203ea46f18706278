/** Pages of documents. */

export { default as PagePicture } from './PagePicture.vue';
export { useLatePage } from './use-late-page';
