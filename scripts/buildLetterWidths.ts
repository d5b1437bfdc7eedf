/*
 * Reads the letter widths from the font files for two weights and prints them as a TypeScript
 * module. For each weight, the widths of all files are merged into one list ordered by code, which
 * is then shortened into runs of adjacent codes. None of this happens while the sources are
 * unchanged.
 */
import { globSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Font } from 'fontkit';
import { projectRoot, whenChanged } from './freshness.ts';

const fontFiles = 'node_modules/@fontsource-variable/ibm-plex-sans/files/*-wght-normal.woff2';
const table = join(projectRoot, 'diagrams/scene/letterWidths.ts');

/**
 * Writes the widths of the font's letters into a table, so that texts can be measured without a page. The table is
 * committed, so that a changed font, which would change the size of every box, is noticed.
 */
export const buildLetterWidths = (): Promise<void> =>
  whenChanged({ stamp: 'build/.letterWidths', sources: [fontFiles, 'scripts/buildLetterWidths.ts'] }, async () => {
    // Loaded here, so that a run with nothing to build doesn't need the library.
    const { create } = await import('fontkit');
    // Sorted, because a letter found in several files keeps the width from the last one, and the
    // result mustn't depend on the order of the file system.
    const files = globSync(fontFiles, { cwd: projectRoot }).toSorted();
    const fonts = files.map((file) => create(readFileSync(join(projectRoot, file))) as Font);
    const weights = [400, 600].map((weight) => `  ${weight}: \`\n${printRuns(readWidths(fonts, weight))}\`,\n`);
    const text =
      '// Created by scripts/buildLetterWidths.ts.\n\n' +
      '/**\n * The widths by weight of the font. A line contains the code of a letter, followed by its width and those of the next\n' +
      " * letters in thousandths of the font's size.\n */\n" +
      `export const letterWidths = {\n${weights.join('')}};\n`;
    // An equal table isn't touched. It has to exist already, since it is read first.
    if (readFileSync(table, 'utf8') !== text) writeFileSync(table, text);
  });

const readWidths = (fonts: readonly Font[], weight: number): readonly (readonly [number, number])[] => {
  const widths = new Map<number, number>();
  for (const font of fonts) {
    const varied = font.getVariation({ wght: weight });
    for (const code of font.characterSet) {
      const { id, advanceWidth } = varied.glyphForCodePoint(code);
      // Glyph 0 stands for a missing letter. Fonts differ in their units, so 1229 of 2048 becomes
      // 600 thousandths.
      if (id > 0) widths.set(code, Math.round((1000 * advanceWidth) / font.unitsPerEm));
    }
  }
  return [...widths].toSorted(([one], [other]) => one - other);
};

const mostInLine = 26;

/**
 * Codes 65, 66 and 68 with the widths 600, 610 and 620 become the lines "65 600 610" and "68 620",
 * as the gap starts a new run. A run also holds its code, so a line has up to 26 widths.
 */
const printRuns = (widths: readonly (readonly [number, number])[]): string => {
  const runs: number[][] = [];
  let next = -1;
  for (const [code, width] of widths) {
    const run = runs.at(-1);
    if (run && code === next && run.length <= mostInLine) run.push(width);
    else runs.push([code, width]);
    next = code + 1;
  }
  return runs.map((run) => run.join(' ')).join('\n');
};
