import type { ApplicationFacts } from './log/systemInfo.ts';
import { describePolicy, getDeploymentPolicy } from './settings/deploymentPolicy.ts';
import { readApplicationVersion } from './version.ts';

/** What each log begins with, besides the machine. */
export const getApplicationFacts = (): ApplicationFacts => ({
  appVersion: readApplicationVersion().text,
  policy: describePolicy(getDeploymentPolicy()),
});
