import {
  appendFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { prepareModelContentForSave } from '../../formats/modelFile/writeModelFile.ts';
import { entity, field, modelOf } from '../../testing/documentModels.ts';
import { examplePluginFolder, exampleTarget } from '../../testing/examplePlugin.ts';
import { shopLayout } from '../../testing/exampleShop.ts';
import { runHere } from '../../testing/runHere.ts';
import { startMongoDb } from '../../testing/servers/mongoDbServer.ts';
import { startSshServer } from '../../testing/servers/sshServer.ts';

let home: string;
beforeEach(() => void (home = mkdtempSync(join(tmpdir(), 'apply-'))));

/**
 * Writes both input files anew on each call, so tries differ just in `connection` and the extra
 * words. Both output streams are joined, so a search for secrets covers them together.
 */
const forweng = async (target: TargetConfigs, connection: object, ...words: readonly string[]) => {
  const appTarget = target.target.link;
  const model = modelOf([entity('orders', [field('note', 'string', { sample: 'soon' })])], { appTarget });
  const document = { model, layout: shopLayout };
  writeFileSync(join(home, 'shop.json'), prepareModelContentForSave({ document, target, applicationVersion: '0.1.0' }));
  writeFileSync(join(home, 'server.json'), JSON.stringify({ name: 'Server', target: appTarget, ...connection }));

  const line = 'forweng --model shop.json --connectFile server.json'.split(' ');
  const { status, stdout, stderr } = await runHere(home, [...line, ...words]);
  return { status, output: stdout + stderr };
};

/**
 * Makes the server's key known to this home, in the `[host]:port` form that OpenSSH uses for ports
 * other than 22. Without it the connection is refused before login.
 */
const meet = ({ host, port, hostKey }: { host: string; port: number; hostKey: string }) => {
  mkdirSync(join(home, '.ssh'), { recursive: true });
  appendFileSync(join(home, '.ssh/known_hosts'), `[${host}]:${port} ${hostKey}\n`);
};

const readLogs = (): string =>
  readdirSync(home, { recursive: true, encoding: 'utf8' })
    .filter((path) => path.endsWith('.log'))
    .map((path) => readFileSync(join(home, path), 'utf8'))
    .join('');

test('a wrong password is a sentence, the next try applies the script, and no secret is written', async () => {
  await using server = await startMongoDb({ password: 'marked-right' });
  await using ssh = await startSshServer({ password: 'marked-ssh' });
  // Names under `.example` are reserved and lead nowhere, so the database can be reached through
  // the tunnel alone.
  const connection = {
    host: 'db.inside.example',
    port: server.port,
    authType: 'Username / Password',
    mongodb_username: 'ann',
    useSshTunel: true,
    sshAddress: ssh.host,
    sshPort: ssh.port,
    sshUserName: 'ann',
    sshAuthMethod: 'USER_PASSWORD',
    sshPassword: 'marked-ssh',
  };

  // The host key isn't known yet. The command must stop before it sends a password, hence the
  // empty list of logins.
  const early = await forweng(mongoDbTarget, { ...connection, mongodb_password: 'marked-right' });
  expect(early).toEqual({ status: 1, output: expect.stringContaining(`log in once with "ssh -p ${ssh.port}`) });
  expect(ssh.logins).toEqual([]);
  meet(ssh);

  const wrong = await forweng(mongoDbTarget, { ...connection, mongodb_password: 'marked-wrong' });
  expect(wrong).toEqual({ status: 1, output: expect.stringContaining('Authentication failed.') });
  expect(wrong.output + readLogs()).not.toContain('marked');

  const right = await forweng(
    mongoDbTarget,
    { ...connection, mongodb_password: 'marked-right' },
    '--includeSamples',
    '--numberOfDocuments',
    '3',
  );
  expect(right).toEqual({ status: 0, output: expect.stringContaining('successfully finished') });
  // Three documents are asked for and the array must have exactly three; `{}` matches whatever the
  // other two hold.
  expect(server.databases).toMatchObject({ sales: { orders: { documents: [{ note: 'soon' }, {}, {}] } } });
  expect(right.output + readLogs()).not.toContain('marked');
  // Polled, because the servers may notice the closed connections a little after the command has
  // ended.
  await expect.poll(() => [ssh.countConnections(), server.countConnections()]).toEqual([0, 0]);
}, 120_000);

test('a plugin gets its script, its samples and a tunnel, if it says that it can apply', async () => {
  await using ssh = await startSshServer({ password: 'marked' });
  meet(ssh);
  const folder = join(home, '.quorvelan/plugins/plainsql');
  // The connection file brings a `script` of its own, which must not take the place of the
  // generated one.
  const connection = {
    sshTunnelHostname: ssh.host,
    sshTunnelPort: ssh.port,
    sshTunnelUsername: 'ann',
    sshTunnelPassword: 'marked',
    script: 'DROP TABLE orders;',
  };
  cpSync(examplePluginFolder, folder, { recursive: true });
  // The example plugin doesn't yet say that it can apply, so the first try is refused. The config
  // is then extended in place.
  expect((await forweng(exampleTarget, connection)).output).toContain("doesn't support apply to instance");

  const configPath = join(folder, 'forward_engineering/config.json');
  const more = {
    applyScriptToInstance: true,
    additionalOptions: [{ id: 'includeSamples', name: 'Samples', value: true }],
  };
  writeFileSync(configPath, JSON.stringify({ ...JSON.parse(readFileSync(configPath, 'utf8')), ...more }));
  // The plugin writes what it was given to `got.json` in the working folder. It reads the sample
  // file during the call, since that is gone afterwards, and it logs the password on purpose to
  // show that logs mask it.
  writeFileSync(
    join(folder, 'forward_engineering/api.js'),
    `const fs = process.getBuiltinModule('fs');
    export async function applyToInstance(data, logger, callback, app) {
      const { options } = await app.require('@quorvelan/ssh-service').openTunnel(data);
      const { jsonData, filePath } = data.entitiesData.orders;
      logger.log('error', 'Tried ' + data.sshTunnelPassword);
      fs.writeFileSync('got.json', JSON.stringify({ script: data.script, jsonData, filePath, others: fs.readFileSync(filePath, 'utf8'), options }));
      callback(null, { titles: { name: 'Object', state: 'Result' }, messages: [{ name: 'orders', state: 'created' }] });
    }`,
  );
  expect(await forweng(exampleTarget, connection, '--numberOfDocuments', '2')).toEqual({
    status: 0,
    output: expect.stringContaining('Object  Result\norders  created\n'),
  });

  const got = JSON.parse(readFileSync(join(home, 'got.json'), 'utf8'));
  expect(got).toMatchObject({
    jsonData: '{"note":"soon"}',
    others: '{"note":"soon"}',
    options: { port: expect.any(Number) },
  });
  // The `s` flag lets `.` cross line ends. The script must hold the generated `CREATE TABLE` and
  // start without the `-- Generated` heading.
  expect(got.script).toMatch(/^(?!-- Generated).*CREATE TABLE/s);
  expect(readLogs()).toContain('Tried *****');
  // The plugin closes no tunnel and deletes no file, so both are left to the command.
  await expect.poll(() => [ssh.countConnections(), existsSync(got.filePath)]).toEqual([0, false]);
}, 120_000);
