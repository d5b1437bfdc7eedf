/*
 * Answers binary key-value messages on one socket. Incoming bytes are collected until a whole
 * message is there, its operation and value go to `answer`, and the status and text that come back
 * are written behind a new head. The sign-in state belongs to the connection, because SCRAM takes
 * two messages.
 */
import type { Socket } from 'node:net';
import { createScram } from './scram.ts';

const operations = { hello: 0x1f, listMechanisms: 0x20, signIn: 0x21, continueSignIn: 0x22, describeCluster: 0xb5 };
const statuses = { done: 0, refused: 0x20, more: 0x21, unknown: 0x81 };
const headLength = 24;

/** Serves the part of the key-value protocol that the client needs to sign in, and to find the HTTP services. */
export const serveKeyValue = (socket: Socket, password: string, cluster: object): void => {
  const signIn = createScram('sha512', password);
  const answer = (operation: number, value: string): readonly [number, string?] => {
    switch (operation) {
      case operations.hello:
        return [statuses.done];
      case operations.listMechanisms:
        return [statuses.done, 'SCRAM-SHA512 PLAIN'];
      case operations.signIn:
        // A value that starts with a zero byte is a PLAIN sign-in, with the user and the password
        // each after such a byte. The user isn't compared. Any other value starts SCRAM.
        if (value.startsWith('\0')) return [value.endsWith(`\0${password}`) ? statuses.done : statuses.refused];
        return [statuses.more, signIn.start(value)];
      case operations.continueSignIn: {
        const proof = signIn.finish(value);
        return proof ? [statuses.done, proof] : [statuses.refused];
      }
      case operations.describeCluster:
        return [statuses.done, JSON.stringify(cluster)];
      default:
        return [statuses.unknown];
    }
  };

  let waiting = Buffer.alloc(0);
  // Without a listener, an error such as a reset connection would be thrown and end the test
  // process.
  socket.on('error', () => {});
  socket.on('data', (bytes: Buffer) => {
    waiting = Buffer.concat([waiting, bytes]);
    // A chunk can hold part of a message or several. With a body of 10 bytes, nothing happens
    // before 34 bytes have arrived.
    while (waiting.length >= headLength && waiting.length >= headLength + waiting.readUInt32BE(8)) {
      const message = waiting.subarray(0, headLength + waiting.readUInt32BE(8));
      waiting = waiting.subarray(message.length);
      // The value follows the extras and the key, whose lengths are in the head.
      const valueStart = headLength + message.readUInt16BE(2) + message.readUInt8(4);
      const [status, text = ''] = answer(message.readUInt8(1), message.toString('utf8', valueStart));

      const head = Buffer.alloc(headLength);
      head.set([0x81, message.readUInt8(1)]);
      head.writeUInt16BE(status, 6);
      head.writeUInt32BE(Buffer.byteLength(text), 8);
      // Returns the request's own four bytes, by which the client assigns the answer to its
      // request.
      message.copy(head, 12, 12, 16);
      socket.write(Buffer.concat([head, Buffer.from(text)]));
    }
  });
};
