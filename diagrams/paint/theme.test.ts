/*
 * Checks that the diagram colours occur in the window's style sheet, and that mixColors gives
 * fixed results, also for a fully transparent colour.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { mixColors } from './colors.ts';
import { themeTokens } from './theme.ts';

test('diagrams have the colours of the window around them', () => {
  const tokens = readFileSync(new URL('../../ui/look/tokens.css', import.meta.url), 'utf8');
  // Each declaration is searched as plain text, so other spacing or letter case in tokens.css
  // fails too.
  const lines = Object.values(themeTokens).map(
    ([name, light, dark]) => `--${name}-color: light-dark(${light}, ${dark});`,
  );
  expect(lines.filter((line) => !tokens.includes(line))).toEqual([]);
});

test.each([
  ['#f00', 50, '#0000ff', 'rgb(140, 83, 162)'],
  ['rgb(0, 0, 0)', 50, '#fff', 'rgb(99, 99, 99)'],
  ['rgba(255, 0, 0, 0)', 50, '#ffffff', 'rgba(255, 255, 255, 0.500)'],
])('%s at %i %% in %s is what a style sheet makes of it', (color, percent, other, expected) => {
  expect(mixColors(color, percent, other)).toBe(expected);
});
