import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type AddressInfo, type Socket } from 'node:net';
import { join } from 'node:path';

/** Answers a question of git or ssh. An empty answer means a refusal. */
export type AnswerQuestion = (question: string) => Promise<string>;

/**
 * Runs the work with an environment that sends git's questions to this process. Only programs that were started with
 * this environment know the token, which is valid until the work ends.
 */
export const withAskpass = async <Result>(
  answer: AnswerQuestion,
  work: (environment: NodeJS.ProcessEnv) => Promise<Result>,
): Promise<Result> => {
  const token = randomBytes(32).toString('hex');
  answers.set(token, answer);
  try {
    const program = join(import.meta.dirname, 'askpass.sh');
    return await work({
      DESKTOP_PORT: String(await (port ??= startServer())),
      DESKTOP_TRAMPOLINE_TOKEN: token,
      QUORVELAN_NODE: process.execPath,
      QUORVELAN_ASKPASS: join(import.meta.dirname, 'askpass.js'),
      GIT_ASKPASS: program,
      SSH_ASKPASS: program,
      // Makes ssh use this program even without a terminal or a display.
      SSH_ASKPASS_REQUIRE: 'force',
    });
  } finally {
    answers.delete(token);
  }
};

const answers = new Map<string, AnswerQuestion>();
let port: Promise<number> | undefined;

// Any program of this machine can call the port, and so can any page in a browser. Only the token at the end of a message
// tells who asks, so nobody may send much, or for long, before that.
const longestMessage = 64 * 1024;
/** In milliseconds. */
const longestSending = 10_000;
const mostConnections = 100;

const startServer = async (): Promise<number> => {
  // The client ends its side after the question, and then waits for the answer.
  const server = createServer({ allowHalfOpen: true }, (socket) => {
    let message = '';
    const patience = setTimeout(() => socket.destroy(), longestSending);
    socket.setEncoding('utf8').on('data', (piece: string) => {
      message += piece;
      if (message.length > longestMessage) socket.destroy();
    });
    socket.on('error', () => {}).on('close', () => clearTimeout(patience));
    socket.on('end', () => {
      // The person may take any time to answer.
      clearTimeout(patience);
      respond(socket, message).catch(() => socket.destroy());
    });
  });
  server.maxConnections = mostConnections;
  await once(server.listen(0, '127.0.0.1'), 'listening');
  server.unref();
  return (server.address() as AddressInfo).port;
};

const respond = async (socket: Socket, message: string): Promise<void> => {
  const { token, question } = JSON.parse(message) as { readonly token: string; readonly question: string };
  const answer = answers.get(token);
  if (!answer) return void socket.destroy();
  // Only the first line is sent, since others would answer the next questions.
  socket.end(`${(await answer(question)).replace(/[\r\n].*/s, '')}\n`);
};
