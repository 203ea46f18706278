/*
 * Keeps a list of recent search texts in local storage under a key that begins with the user's
 * union id, writing the whole list back on each change.
 */
import { ref } from 'vue';
import { parsedJson } from '@common/parsed-json';
import { useEntrance } from '../../page';

const LONGEST = 10;

/** The user's searches, newest first. */
export function useSearchHistory() {
  const { services } = useEntrance();
  const key = `${services.user.getUnionId()}searchHistory`;
  const history = ref(stored(key));

  function save(texts: string[]): void {
    history.value = texts;
    localStorage.setItem(key, JSON.stringify(texts));
  }
  const without = (text: string) => history.value.filter((known) => known !== text);

  return {
    history,
    // The text is taken out before it is put in front, so a repeated search moves up and uses no
    // second place.
    remember: (text: string) => save([text, ...without(text)].slice(0, LONGEST)),
    remove: (text: string) => save(without(text)),
    clear: () => save([]),
  };
}

function stored(key: string): string[] {
  const texts = parsedJson(localStorage.getItem(key));
  return Array.isArray(texts) ? texts.filter((text) => typeof text === 'string') : [];
}
