/**
 * Every message that crosses from one process to another: its name, what is asked and what is answered.
 * Channels are added by subject, in the lowest folder that knows their types, so that both sides can import them:
 *
 *     export interface LinkChannels {
 *       'links:open': (request: { readonly address: string }) => void;
 *     }
 *     declare module '../messages/channels.ts' {
 *       interface Channels extends LinkChannels {}
 *     }
 *
 * The side that answers writes `const linkHandlers: Handlers<keyof LinkChannels> = { … }`.
 * Requests and answers are JSON data: `undefined` members vanish, dates arrive as text.
 */
// oxlint-disable-next-line typescript/no-empty-object-type -- filled by declaration merging
export interface Channels {}

export type ChannelName = keyof Channels;
export type RequestOf<Name extends ChannelName> = Parameters<Channels[Name]>[0];
export type AnswerOf<Name extends ChannelName> = ReturnType<Channels[Name]>;

/** No payload has to be written where a channel asks for none. */
export type RequestWords<Name extends ChannelName> =
  undefined extends RequestOf<Name> ? [request?: RequestOf<Name>] : [request: RequestOf<Name>];
