import { readFileSync } from 'node:fs';
import { join } from 'node:path';

export interface ApplicationVersion {
  /** "1.4.0" */
  readonly text: string;
  /** Empty in a final release. */
  readonly releaseType: string;
  /** Empty in a build by hand. */
  readonly buildNumber: string;
}

/** As package.json has it: "1.4.0-beta+512". */
export const readApplicationVersion = (): ApplicationVersion => {
  const packageFile = readFileSync(join(import.meta.dirname, '../package.json'), 'utf8');
  const { version } = JSON.parse(packageFile) as { readonly version: string };
  const [, text, releaseType, buildNumber] = /^([^-+]*)(?:-([^+]*))?(?:\+(.*))?$/.exec(version) ?? [];

  return { text: text ?? version, releaseType: releaseType ?? '', buildNumber: buildNumber ?? '' };
};
