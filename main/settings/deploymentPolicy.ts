import { readFileSync, statSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { parse } from 'smol-toml';
import { isInDevelopment, isInTestEnvironment } from '../environment.ts';
import { writeLog } from '../log/writeLog.ts';

/**
 * Features that an administrator can switch off when installing the application for others. By default, all are
 * allowed.
 */
export interface DeploymentPolicy {
  readonly canCheckForApplicationUpdates: boolean;
  readonly canCheckForPluginUpdates: boolean;
  readonly canInstallPlugin: boolean;
}

const fileName = 'quorvelan-deployment-policy.toml';
const applicationFolder = join(import.meta.dirname, '../..');

/** The policy is read once, so that it can't change while the application runs. */
export const getDeploymentPolicy = (): DeploymentPolicy => (loaded ??= loadOrAllowAll());
let loaded: DeploymentPolicy | undefined;

const loadOrAllowAll = (): DeploymentPolicy => {
  try {
    return loadDeploymentPolicy();
  } catch (error) {
    writeLog({ kind: 'error', title: 'Deployment policy', data: error });
    return toPolicy({});
  }
};

/** Reads the file in the application's folder; while the application is developed or tested, also a developer's own. */
export const loadDeploymentPolicy = ({
  folder = applicationFolder,
  environment = process.env,
} = {}): DeploymentPolicy => {
  const usesOwn = isInDevelopment(environment) || isInTestEnvironment(environment);
  const content = readPolicy(folder) ?? (usesOwn ? readPolicy(join(homedir(), '.quorvelan')) : undefined);
  return toPolicy(content ?? {});
};

const toPolicy = (content: Readonly<Record<string, unknown>>): DeploymentPolicy => {
  const isAllowed = (key: keyof DeploymentPolicy) => (Object.hasOwn(content, key) ? Boolean(content[key]) : true);
  return Object.freeze({
    canCheckForApplicationUpdates: isAllowed('canCheckForApplicationUpdates'),
    canCheckForPluginUpdates: isAllowed('canCheckForPluginUpdates'),
    canInstallPlugin: isAllowed('canInstallPlugin'),
  });
};

const readPolicy = (folder: string): Readonly<Record<string, unknown>> | undefined => {
  const path = join(folder, fileName);
  const attempt = <Result>(failure: string, work: () => Result): Result => {
    try {
      return work();
    } catch (cause) {
      throw new Error(`Error while ${failure}: ${path}`, { cause });
    }
  };
  const isFile = attempt('checking if the deployment policy exists', () =>
    statSync(path, { throwIfNoEntry: false })?.isFile(),
  );
  if (!isFile) return undefined;
  const text = attempt('reading the deployment policy', () => readFileSync(path, 'utf8'));
  return attempt('parsing the deployment policy', () => parse(text));
};

/** Describes the policy for the log, so that people who miss a feature see who switched it off. */
export const describePolicy = (policy: DeploymentPolicy): string => {
  const switchedOff = Object.entries(policy).flatMap(([key, isAllowed]) => (isAllowed ? [] : `${key}=false`));
  return switchedOff.join(', ') || 'NA';
};
