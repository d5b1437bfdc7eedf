/*
 * Turns offsets in texts into lines and columns that count from 1, and gathers the warnings in one
 * list, which the caller holds while `warnAt` still adds to it.
 */
import sortedLastIndex from 'lodash/sortedLastIndex.js';
import { memoize } from '../../common/memoize.ts';
import type { ReadWarning } from './reader.ts';
import type { SourceFile } from './sourceFile.ts';

export interface SourceText {
  readonly file: SourceFile;
  readonly text: string;
}

/** Collects warnings about a file and those that it refers to. Each place only gets one, however often it is read. */
export const createPlacedWarnings = (first: SourceText) => {
  const warnings: ReadWarning[] = [];
  const given = new Set<string>();

  const warnAt = (source: SourceText, offset: number, warning: ReadWarning): void => {
    const key = `${source.file.path} ${offset} ${warning.message}`;
    if (given.has(key)) return;

    given.add(key);
    const starts = getLineStarts(source);
    const line = sortedLastIndex(starts, offset);
    const place = { line, column: offset - (starts[line - 1] ?? 0) + 1 };
    // Compared by identity, so a copy of `first` would have its file named.
    warnings.push({ ...warning, place: source === first ? place : { ...place, file: source.file.path } });
  };
  return { warnings, warnAt };
};

const getLineStarts = memoize(({ text }: SourceText): readonly number[] => [
  0,
  ...Array.from(text.matchAll(/\n/g), ({ index }) => index + 1),
]);
