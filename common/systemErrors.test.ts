/*
 * Checks which messages of the system are put into plain words, and that the text around them
 * stays.
 */
import { expect, test } from 'vitest';
import { explainSystemErrors } from './systemErrors.ts';

// A comma inside the quotes belongs to the path. `EMFILE` has no explanation, so its message comes
// back as it was.
test.each([
  [
    "EACCES: permission denied, mkdir '/srv/docs'\nModel path: a.json",
    /^This folder can't be made.*: \/srv\/docs\nModel/,
  ],
  ["EROFS: read-only file system, open '/mnt/a, b.html'", /^Nothing can be written to this disk: \/mnt\/a, b.html$/],
  ["ENOENT: no such file or directory, open 'a.json'", /^There is no such file or folder: a.json$/],
  ["ENOSPC: no space left on device, mkdir '/srv/a'", /^The disk is full: \/srv\/a$/],
  ['ENOSPC: no space left on device, write', /^The disk is full\.$/],
  ["EMFILE: too many open files, open 'a.json'", /^EMFILE: too many open files, open 'a.json'$/],
])('%s is told in words', (message, told) => expect(explainSystemErrors(message)).toMatch(told));
