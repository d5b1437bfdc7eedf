import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { CredentialAnswer, CredentialQuestion } from '../common/git/channels.ts';
import { createLocalPorts } from '../common/messages/localPorts.ts';
import { createPeer, type Peer } from '../common/messages/peer.ts';
import { createMainProcess } from '../main/mainProcess.ts';
import { openSettings } from '../main/settings/settings.ts';

// A home folder for the logs, so that this computer's own settings of git have no effect.
const home = mkdtempSync(join(tmpdir(), 'git-home-'));
Object.assign(process.env, {
  HOME: home,
  USERPROFILE: home,
  GIT_CONFIG_GLOBAL: join(home, '.gitconfig'),
  GIT_CONFIG_NOSYSTEM: '1',
});

const { handlers } = createMainProcess({ settings: openSettings(join(home, 'settings')) });

/** Opens the main process with a connection like that of a window. `using` closes it. */
export const openGitWindow = (
  answer: (question: CredentialQuestion) => CredentialAnswer | undefined = () => undefined,
): Peer & Disposable & { readonly questions: readonly CredentialQuestion[] } => {
  const [own, other] = createLocalPorts();
  createPeer(own, handlers);
  const main = createPeer(other);
  const questions: CredentialQuestion[] = [];
  main.answer('git:askCredentials', (question) => {
    questions.push(question);
    return answer(question);
  });
  return { ...main, questions, [Symbol.dispose]: () => main.close() };
};
