/**
 * Every message that crosses from one process to another: its name, what is asked and what is answered.
 * Each folder adds its own, beside the code that answers them:
 *
 *     declare module '<path to>/common/messages/channels.ts' {
 *       interface Channels {
 *         readTextFile: (request: { readonly path: string }) => string;
 *       }
 *     }
 *
 * Requests and answers are JSON data: `undefined` members vanish, dates arrive as text.
 */
// oxlint-disable-next-line typescript/no-empty-object-type -- filled by declaration merging
export interface Channels {}

export type ChannelName = keyof Channels;
export type RequestOf<Name extends ChannelName> = Parameters<Channels[Name]>[0];
export type AnswerOf<Name extends ChannelName> = ReturnType<Channels[Name]>;

/** No payload has to be written where a channel asks for none. */
export type RequestWords<Name extends ChannelName> = undefined extends RequestOf<Name>
  ? [request?: RequestOf<Name>]
  : [request: RequestOf<Name>];
