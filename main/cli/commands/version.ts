import { readApplicationVersion } from '../../version.ts';
import type { CommandRun } from '../commandTypes.ts';

export const run = ({ options: { build }, output }: CommandRun<'version'>): void => {
  const { text, releaseType, buildNumber } = readApplicationVersion();
  output.answer(`Version ${[text, ...(build ? [releaseType, buildNumber] : [])].filter(Boolean).join('-')}`);
};
