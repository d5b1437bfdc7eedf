/*
 * Writes separate log files for forward and reverse engineering. Starting a log empties its file
 * and writes the facts about the run, and later records are appended to it. The start must
 * therefore come before the run's first record, which would otherwise be erased.
 */
import type { EngineeringLogName, LogRecord } from '../../common/channels/log.ts';
import { hidePassword } from '../../common/log/hidePassword.ts';
import { stringifyObject } from '../../common/log/stringifyObject.ts';
import { appendToLog, emptyLog, logPath } from './logFile.ts';
import { describeSystem, type ApplicationFacts } from './systemInfo.ts';

interface RunFacts extends ApplicationFacts {
  readonly appTarget: string;
  readonly pluginVersion?: string;
}

const logs = {
  forwardEngineering: { fileName: 'QuorvelanFE.log', title: 'Forward-Engineering', errorTitle: 'FE Error' },
  reverseEngineering: { fileName: 'QuorvelanRE.log', title: 'Reverse-Engineering', errorTitle: 'RE Error' },
} as const satisfies Record<EngineeringLogName, object>;

/** Starts a new log. It only describes the current run, so that it can be sent to support. */
export const startEngineeringLog = (name: EngineeringLogName, facts: RunFacts): void => {
  const { fileName } = logs[name];
  emptyLog(fileName);
  appendToLog(
    fileName,
    `Date: ${new Date()}
Application version: ${facts.appVersion}
Application target: ${facts.appTarget}
Plugin version: ${facts.pluginVersion ?? '[not specified]'}

${describeSystem(facts)}`,
  );
};

export const writeEngineeringLog = (name: EngineeringLogName, { kind, title, data, hiddenKeys }: LogRecord): void => {
  const { fileName, title: process, errorTitle } = logs[name];
  // For reverse engineering, an info record titled "Connecting" gets "Reverse-Engineering process
  // status: Connecting", while an error without a title gets "RE Error".
  const header = kind === 'error' ? (title ?? errorTitle) : `${process} process status${title ? `: ${title}` : ''}`;
  // Passwords are hidden while the data still has keys to find them by, so this must happen before
  // it becomes text.
  appendToLog(fileName, `${new Date()} | ${header}\n${stringifyObject(hidePassword(data, hiddenKeys), 2)}\n\n`);
};

export const getEngineeringLogPath = (name: EngineeringLogName): string => logPath(logs[name].fileName);
