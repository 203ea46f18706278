/*
 * Runs one record through each of the written forms that the decoder tries in turn, then texts
 * that yield none.
 */
import { expect, test } from 'vitest';
import { decodeTextRecord } from './text-record';

/**
 * The "%25" must survive: URI decoding a plain text would leave "100%".
 */
const record = { system_type: 2, file_name: '100%25 "new".pdf' };
const text = JSON.stringify(record);

test.each([
  ['as it is', text],
  ['URI-encoded', encodeURIComponent(text)],
  ['with markup escaped', text.replaceAll('\\', '$#39;').replaceAll('"', '&quot;')],
])('a record written %s keeps the percent signs and quotes of its texts', (_how, written) => {
  expect(decodeTextRecord(written)).toEqual(record);
});

test.each(['', 'hello', '100%', '7', 'null', '[{}]'])('"%s" is no record', (written) => {
  expect(decodeTextRecord(written)).toBeUndefined();
});
