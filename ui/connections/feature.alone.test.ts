/*
 * Opens real sessions through an SSH tunnel to a MongoDB server, both started by the test, and
 * follows the question about the unknown server from the host to the dialog and back. A first
 * refusal, then a yes, then a session without any question show that only trust is remembered.
 */
import { mkdirSync } from 'node:fs';
import { afterEach, expect, test, vi } from 'vitest';
import { startMongoDb } from '../../testing/servers/mongoDbServer.ts';
import { startSshServer } from '../../testing/servers/sshServer.ts';
import { answer, host, pathOf, store } from '../../testing/windowRun.ts';
import { createNewProjectHandle } from '../lifecycle/newModel/newModel.ts';
import { loadPackages } from '../plugins/loadPackages.ts';
import { connectionsFeature } from './feature.ts';
import { closeSession, openSession } from './session.ts';

afterEach(() => void vi.unstubAllEnvs());

test('an SSH server that nobody knows is asked about by its fingerprint, once', async () => {
  mkdirSync(pathOf('home'));
  // Node takes the home directory from HOME, or from USERPROFILE on Windows, so both point into
  // the folder of the test.
  vi.stubEnv('HOME', pathOf('home')).stubEnv('USERPROFILE', pathOf('home'));
  await store.dispatch(loadPackages());
  store.dispatch(createNewProjectHandle({ target: 'MONGODB' }));
  // This registers the handler that asks the question, so it has to come before the first session.
  connectionsFeature.start?.({ host, store });
  await using server = await startMongoDb();
  await using ssh = await startSshServer({ password: 'right' });
  const connection = {
    target: 'MONGODB',
    host: 'db.inside.example',
    port: server.port,
    useSshTunel: true,
    sshAddress: ssh.host,
    sshPort: ssh.port,
    sshUserName: 'ann',
    sshAuthMethod: 'USER_PASSWORD',
    sshPassword: 'right',
  };

  // Not awaited yet: opening can't finish until the dialog has its answer.
  const refused = store.dispatch(openSession({ connection }));
  await answer();
  await expect(refused).rejects.toMatchObject({ code: 'CANCELLED' });
  // After the refusal no login was tried, so the password never reached the server.
  expect(ssh.logins).toEqual([]);

  const opened = store.dispatch(openSession({ connection }));
  expect(await answer('trust')).toMatch(/key fingerprint is SHA256:/);
  await opened;
  // Nobody answers a dialog here, so a second question would leave this waiting.
  await store.dispatch(openSession({ connection }));
  await store.dispatch(closeSession);
});
