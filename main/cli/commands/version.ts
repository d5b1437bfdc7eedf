/*
 * Prints the version, with its build details on request.
 */
import { readApplicationVersion } from '../../version.ts';
import { defineCommand } from '../defineCommand.ts';

export const command = defineCommand({
  description: "Prints the application's version.",
  options: {
    build: { kind: 'flag', description: 'Adds the release type and the build number.' },
  },
  run: ({ options: { build }, output }) => {
    const { text, releaseType, buildNumber } = readApplicationVersion();
    // Empty parts are dropped, so no dash is left over: "1.2.0", "beta" and "7" give "Version
    // 1.2.0-beta-7".
    output.answer(`Version ${[text, ...(build ? [releaseType, buildNumber] : [])].filter(Boolean).join('-')}`);
  },
});
