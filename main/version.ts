import { readFileSync } from 'node:fs';
import { join } from 'node:path';

/** "1.4.0-beta+512" in package.json: the release type is missing in a final release, the number in a build by hand. */
export interface ApplicationVersion {
  readonly text: string;
  readonly major: number;
  readonly minor: number;
  readonly revisionNumber: number;
  readonly releaseType: string;
  readonly buildNumber: string;
}

export const readApplicationVersion = (): ApplicationVersion => {
  const { version } = JSON.parse(readFileSync(join(import.meta.dirname, '../package.json'), 'utf8')) as { version: string };
  return parseVersion(version);
};

export const parseVersion = (version: string): ApplicationVersion => {
  const [, text = version, releaseType = '', buildNumber = ''] = /^([^-+]*)(?:-([^+]*))?(?:\+(.*))?$/.exec(version) ?? [];
  const [major = 0, minor = 0, revisionNumber = 0] = text.split('.').map(Number);
  return { text, major, minor, revisionNumber, releaseType, buildNumber };
};
