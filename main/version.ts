import { readFileSync } from 'node:fs';
import { join } from 'node:path';

export interface ApplicationVersion {
  /** "1.4.0" */
  readonly text: string;
  /** Empty for a final release. */
  readonly releaseType: string;
  /** Empty for a manual build. */
  readonly buildNumber: string;
}

/** Reads the version from package.json: "1.4.0-beta+512". */
export const readApplicationVersion = (): ApplicationVersion => {
  const packageFile = readFileSync(join(import.meta.dirname, '../package.json'), 'utf8');
  const { version } = JSON.parse(packageFile) as { readonly version: string };
  const [, text, releaseType, buildNumber] = /^([^-+]*)(?:-([^+]*))?(?:\+(.*))?$/.exec(version) ?? [];

  return { text: text ?? version, releaseType: releaseType ?? '', buildNumber: buildNumber ?? '' };
};
