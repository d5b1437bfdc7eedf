import satisfies from 'semver/functions/satisfies.js';
import type { PackageFile } from '../../config/plugins/pluginTree.ts';
import { readApplicationVersion } from '../version.ts';

/**
 * Whether a plugin states that it works with this version of the application. Without such a statement, it is
 * incompatible.
 */
export const isCompatible = ({ engines }: Partial<PackageFile>): boolean =>
  typeof engines?.quorvelan === 'string' && satisfies((version ??= readApplicationVersion().text), engines.quorvelan);

let version: string | undefined;
