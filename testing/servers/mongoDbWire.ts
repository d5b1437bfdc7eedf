/*
 * Speaks the MongoDB wire protocol over a socket. Bytes are gathered until a message is complete,
 * the message becomes one command document, and the answer goes back in the format of the request.
 * The login kept by `createSignIn` takes two steps, `start` and then `finish`.
 */
import type { Socket } from 'node:net';
import { BSON, type Document } from 'mongodb';
import { createScram } from './scram.ts';

const operations = { reply: 1, query: 2004, message: 2013 };

/** Reads commands from a socket and sends the answers. Without an answer, the client keeps waiting. */
export const serveCommands = (socket: Socket, answer: (command: Document) => Document | undefined): void => {
  let waiting = Buffer.alloc(0);
  // With TLS, this isn't the socket on which `listen` handles errors, and an unhandled one would
  // end the process.
  socket.on('error', () => {});
  socket.on('data', (bytes: Buffer) => {
    waiting = Buffer.concat([waiting, bytes]);
    // A message starts with its own length. A chunk can hold part of one or several, so the rest
    // stays in `waiting`.
    while (waiting.length >= 4 && waiting.length >= waiting.readInt32LE(0)) {
      const message = waiting.subarray(0, waiting.readInt32LE(0));
      waiting = waiting.subarray(message.length);
      // The first message has the old format, which all servers support.
      const isOld = message.readInt32LE(12) === operations.query;
      // In the old format, a name that ends with a zero starts at 20. The 9 skips that zero and
      // two numbers of 4 bytes.
      const answered = answer(isOld ? readDocument(message, message.indexOf(0, 20) + 9) : readSections(message));
      if (answered) socket.write(writeAnswer(answered, message.readInt32LE(4), isOld));
    }
  });
};

const readDocument = (message: Buffer, start: number): Document =>
  BSON.deserialize(message.subarray(start, start + message.readInt32LE(start)), { promoteLongs: false });

const readSections = (message: Buffer): Document => {
  const command: Document = {};
  // The first section starts at 20 with a byte for its kind, and `start` points behind that byte.
  // A section's length doesn't count it, hence the `+ 1`.
  for (let start = 21; start < message.length; start += message.readInt32LE(start) + 1) {
    if (message[start - 1] === 0) Object.assign(command, readDocument(message, start));
    else {
      // A section of the other kind is a named list, such as the `documents` of an insert, and
      // becomes an array in the command.
      const nameEnd = message.indexOf(0, start + 4);
      const list: Document[] = (command[message.toString('utf8', start + 4, nameEnd)] = []);
      const end = start + message.readInt32LE(start);
      for (let at = nameEnd + 1; at < end; at += message.readInt32LE(at)) list.push(readDocument(message, at));
    }
  }
  return command;
};

const writeAnswer = (answer: Document, requestId: number, isOld: boolean): Buffer => {
  const head = Buffer.alloc(isOld ? 36 : 21);
  const body = BSON.serialize(answer);
  head.writeInt32LE(head.length + body.length, 0);
  head.writeInt32LE(requestId, 8);
  head.writeInt32LE(isOld ? operations.reply : operations.message, 12);
  if (isOld) head.writeInt32LE(1, 32);
  return Buffer.concat([head, body]);
};

/** Creates the login of one connection. */
export const createSignIn = (password: string) => {
  const scram = createScram('sha256', password);
  const reply = (text: string, done: boolean) => ({ conversationId: 1, done, payload: Buffer.from(text) });
  let proof: string | undefined;

  const start = ({ payload }: Document): Document => reply(scram.start(payload.toString('utf8')), false);
  const finish = ({ payload }: Document): Document => {
    proof = scram.finish(payload.toString('utf8'));
    if (!proof) return { ok: 0, code: 18, codeName: 'AuthenticationFailed', errmsg: 'Authentication failed.' };
    return reply(proof, true);
  };
  return { start, finish, isSignedIn: () => proof !== undefined };
};
