/*
 * Describes the machine and the application as text, once with labels for the beginning of a log
 * and once in a short form with one fact per line. Both ask the operating system anew at each
 * call, so memory, load and uptime are those of that moment.
 */
import { arch, cpus, freemem, hostname, loadavg, platform, release, totalmem, uptime, version } from 'node:os';

export interface ApplicationFacts {
  readonly appVersion: string;
  /** The features that an administrator has switched off. */
  readonly policy?: string;
}

/** The facts about a machine that its log should begin with. */
export const describeSystem = ({ appVersion, policy = 'NA' }: ApplicationFacts): string => {
  // This list is empty where the system tells nothing about its processors, hence the fallbacks to
  // "unknown" and 0 below.
  const processors = cpus();
  const total = inGigabytes(totalmem());
  // With 16 GB in total and 4 GB free, 12 are used, which is shown as 75%.
  const used = inGigabytes(totalmem() - freemem());
  return `Date: ${new Date()}
Application version: ${appVersion} (desktop)

System information:
 Hostname:  ${hostname()}
 Platform:  ${platform()} ${arch()}
 Release:   ${release()}
 Version:   ${version()}
 Uptime:    ${formatUptime(uptime())}
 Total RAM: ${total.toFixed(2)} GB
 Free RAM:  ${inGigabytes(freemem()).toFixed(2)} GB
 RAM Usage: ${Math.round((used / total) * 100)}%
 CPU Model: ${processors[0]?.model ?? 'unknown'}
 CPU Clock: ${processors[0]?.speed ?? 0} MHZ
 CPU Cores: ${processors.length} cores
 CPU Load:  ${loadavg()
   .map((load) => load.toFixed(2))
   .join(', ')} (1m, 5m, 15m avg)
 Policy: ${policy}

`;
};

/** The same without labels, for the address of an e-mail, which has little room. */
export const getShortSystemInfo = ({ appVersion, policy = 'NA' }: ApplicationFacts): string => {
  const processors = cpus();
  // Most lines have no label, so their order is what tells a reader which fact is which.
  return [
    new Date().toISOString(),
    appVersion,
    hostname(),
    `${platform()} ${arch()}`,
    release(),
    version(),
    formatUptime(uptime()),
    `RAM:${inGigabytes(totalmem()).toFixed(2)} GB`,
    `CPU: ${processors[0]?.model ?? 'unknown'}, ${processors.length}, ${processors[0]?.speed ?? 0} MHZ`,
    `Policy: ${policy}`,
  ].join('\n');
};

/** Formats 3725 seconds as 1:02. */
const formatUptime = (seconds: number): string =>
  `${Math.floor(seconds / 3600)}:${String(Math.floor((seconds % 3600) / 60)).padStart(2, '0')}`;

/**
 * Counts in powers of two: 8,589,934,592 bytes are 8.
 */
const inGigabytes = (bytes: number) => bytes / 2 ** 30;
