/*
 * Checks which files a choice brings when a folder was listed in part: a fully checked one is
 * listed to its end, and a partly checked one isn't.
 */
import { expect, test } from 'vitest';
import { jsonTarget as target } from '../../config/builtInTargets.ts';
import type { CloudEntry, FilePortion } from '../../formats/databases/service.ts';
import { createCheckTree } from '../frame/checkTree/checkTree.ts';
import { getChosenFiles, listNodes } from './fileTree.ts';

const file = (path: string): CloudEntry => ({ kind: 'file', path, name: path, size: 1 });

test('a checked folder brings what it hasn’t shown yet, and one that is partly checked doesn’t', async () => {
  // The folder a/ has shown three files and has a cursor left, so more of it waits on the server.
  const folders = new Map<string, FilePortion>([
    ['', { entries: [{ kind: 'folder', path: 'a/', name: 'a' }, file('top.json')] }],
    ['a/', { entries: [file('1.json'), file('2.json'), file('2.txt')], cursor: 'more' }],
  ]);
  const listed = { folders, versions: new Map() };
  const rest: Record<string, FilePortion> = {
    more: { entries: [file('3.json')], cursor: 'last' },
    last: { entries: [file('4.txt'), file('5.json')] },
  };
  // Answers by the cursor alone. A request that began a folder anew would find no portion and
  // fail, so the test also shows that listing goes on from where it stopped.
  const main = { request: async (_: string, { cursor }: { cursor: string }) => rest[cursor] } as never;
  const choose = async (checked: ReadonlySet<string>) =>
    (await getChosenFiles(main, { target, listed, checked })).map(({ path }) => path);

  const { checked } = createCheckTree(listNodes(target, listed), { checkedAll: true });
  // 2.txt and 4.txt drop out because the target doesn't read them; 3.json and 5.json come from the
  // two portions that were still waiting.
  expect(await choose(checked)).toEqual(['top.json', '1.json', '2.json', '3.json', '5.json']);
  // Without its first member the set lacks 1.json. The folder is now partly checked, so its cursor
  // isn't followed and 2.json is all it brings.
  expect(await choose(new Set([...checked].slice(1)))).toEqual(['top.json', '2.json']);
});
