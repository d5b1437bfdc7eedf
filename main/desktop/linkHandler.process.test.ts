/*
 * Checks both rounds of escaping in the `Exec` line: one backslash becomes four, and a percent
 * sign is doubled.
 */
import { expect, test } from 'vitest';
import { describeForDesktop } from './linkHandler.ts';

test('a Linux desktop runs the application from any folder', () => {
  const text = describeForDesktop(['/usr/bin/node', '/home/ann/50% "new" $1\\a/start.js']);
  expect(text).toContain(
    String.raw`Exec="/usr/bin/node" "/home/ann/50%% \\"new\\" \\$1\\\\a/start.js" open --customProtocolModelUrl %u`,
  );
});
