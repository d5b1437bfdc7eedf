/*
 * Writes policy files into a temporary folder and checks what `loadDeploymentPolicy` makes of
 * them. Folder and environment are passed in, so neither the application's own folder nor
 * `process.env` plays a part.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { loadDeploymentPolicy } from './deploymentPolicy.ts';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'policy-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

const allAllowed = { canCheckForApplicationUpdates: true, canCheckForPluginUpdates: true, canInstallPlugin: true };
const fileName = 'quorvelan-deployment-policy.toml';

test('an administrator switches one thing off, and all else stays allowed', () => {
  writeFileSync(join(folder, fileName), 'canInstallPlugin = false\n');
  expect(loadDeploymentPolicy({ folder, environment: {} })).toEqual({ ...allAllowed, canInstallPlugin: false });
});

test('without a file all is allowed, also where a folder has its name', () => {
  // Something of this name exists, but it is no file, so it counts as absent instead of failing
  // when it is read.
  mkdirSync(join(folder, fileName));
  expect(loadDeploymentPolicy({ folder, environment: {} })).toEqual(allAllowed);
});

test('a file with a mistake is named', () => {
  // A bare `no` isn't a TOML value, so the parser throws, and its error becomes the `cause` of one
  // that names the path.
  writeFileSync(join(folder, fileName), 'canInstallPlugin = no');
  const load = () => loadDeploymentPolicy({ folder, environment: {} });
  expect(load).toThrow(`Error while parsing the deployment policy: ${join(folder, fileName)}`);
});
