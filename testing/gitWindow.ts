import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { CredentialAnswer, CredentialQuestion } from '../common/git/channels.ts';
import { createLocalPorts } from '../common/messages/localPorts.ts';
import { createPeer, type Peer } from '../common/messages/peer.ts';
import { createMainProcess } from '../main/mainProcess.ts';
import { openSettings } from '../main/settings/settings.ts';

// Logs go here, and nothing of this machine's own git takes part.
const home = mkdtempSync(join(tmpdir(), 'git-home-'));
Object.assign(process.env, {
  HOME: home,
  USERPROFILE: home,
  GIT_CONFIG_GLOBAL: join(home, '.gitconfig'),
  GIT_CONFIG_NOSYSTEM: '1',
});

const { handlers } = createMainProcess({ settings: openSettings(join(home, 'settings')) });

/** The main process, as a window sees it. `using` closes the window. */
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
