import { spawnSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { compileAnyExpression } from '../../common/compileExpression.ts';
import { fixRegExpForPCRE2, readFromPCRE2 } from './serverPatterns.ts';

const everyday = String.raw`^[\w-\.]+@([\w-]+\.)+[\w-]{2,4}$
^[a-zA-Z0-9._%+-]+@[a-zA-Z0-9.-]+\.[a-zA-Z]{2,}$
^[+\d-.() ]*$
^[^\s-\d]+$
^[^-\w]+$
^[\d-a-f]+$
^[--\w]+$
^[\w--]+$
^[.-\w]+$
^[.\w.]+$
^a[^]*b$
^[^]b[^]$
^\[[^\]]*\]$
^[\u0400-\u04ff-\s]+$
^\u20ac\d+$
^\p{Lu}[\p{L}\s'-]*$
^\\u[\\-_]+$
^\+?[1-9]\d{1,14}$
^(?=.*[a-z])(?=.*[A-Z])(?=.*\d)[^\s]{8,}$
^https?:\/\/[\w\-]+(\.[\w\-]+)+[/#?]?.*$
^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$
^(?<year>\d{4})-(0[1-9]|1[0-2])$`.split('\n');

const values = String.raw`ann@example.com
ann-marie.b@ex-ample.org
+49 (30) 12-34.5
-
a-f
a.b
a b
aßb
abc
b
xby
[x]
Привет мир
€20
É.È-Ü
O'Neill
\u--_
+4930123456
Passw0rd!
https://example.com/a
11d58b8a-0c6c-4d69-a0bd-70c6d9befae9
2024-02`.split('\n');

test.runIf(process.platform === 'linux').each(everyday)(
  '%s is valid for the server, and matches the same',
  (pattern) => {
    const input = values.join('\n');
    const env = { ...process.env, LC_ALL: 'C.UTF-8' };
    const judge = spawnSync('grep', ['-P', '--', fixRegExpForPCRE2(pattern)], { input, env, encoding: 'utf8' });

    expect(judge.stderr).toBe('');
    const expression = compileAnyExpression(pattern);
    expect(judge.stdout.split('\n').slice(0, -1)).toEqual(values.filter((value) => expression?.test(value)));
  },
);

test.each([String.raw`^[^]]+$`, String.raw`^[]a-z]+\.[[:alpha:]-]+$`, String.raw`(?i)^[\w-]+\x41\\x{41}$`])(
  '%s, which was read from a server, goes back as it was',
  (pattern) => expect(fixRegExpForPCRE2(readFromPCRE2(pattern))).toBe(pattern),
);
