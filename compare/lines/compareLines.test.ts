/*
 * Checks the blocks of two compared texts in a short notation: lines that are alike stand alone,
 * others as `before>after`.
 */
import { expect, test } from 'vitest';
import { compareLines } from './compareLines.ts';

const show = async (left: string, right: string) => {
  const compared = await compareLines(left, right);
  // Swapping the lines a and b gives `a>`, `b`, `>a`: one line stays, the other goes and comes
  // back.
  return compared.blocks.map((block) => {
    const before = compared.left.slice(block.left, block.left + block.leftCount);
    const after = compared.right.slice(block.right, block.right + block.rightCount);
    return block.isSame ? before.join() : `${before.join()}>${after.join()}`;
  });
};

test.each([
  ['a\nb\nc', 'a\nx\ny\nc', ['a', 'b>x,y', 'c']],
  ['a\r\nb\r\n', 'a\nb', ['a,b']],
  ['', 'new\nfile', ['>new,file']],
  ['a\nb', 'b\na', ['a>', 'b', '>a']],
])('%j and %j', async (left, right, expected) => {
  expect(await show(left, right)).toEqual(expected);
});
