/** What a provider's own description says of one request. */
export interface Route {
  readonly query?: object | undefined;
  readonly body?: unknown;
  /** Goes as a form in place of a body. */
  readonly form?: object | undefined;
  readonly answer: unknown;
}

/**
 * The routes of a description in the form that `openapi-typescript` gives it, by method and path:
 * "GET /projects/{id}/forks". The compiler then refuses what the provider doesn't know.
 */
export type RoutesOf<Paths> = HeadsOf<Paths> &
  WithMethod<Paths, 'get'> &
  WithMethod<Paths, 'post'> &
  WithMethod<Paths, 'put'> &
  WithMethod<Paths, 'patch'> &
  WithMethod<Paths, 'delete'>;

type WithMethod<Paths, Method extends string> = {
  readonly [
    Path in keyof Paths & string as Paths[Path] extends Readonly<Record<Method, object>>
      ? `${Uppercase<Method>} ${Path}`
      : never
  ]: Paths[Path] extends Readonly<Record<Method, infer Description>> ? RouteOf<Description> : never;
};

/** Descriptions leave them out: whatever can be read can also be asked for without its content. */
type HeadsOf<Paths> = {
  readonly [Path in keyof Paths & string as Paths[Path] extends { readonly get: object } ? `HEAD ${Path}` : never]: {
    readonly query?: Paths[Path] extends { readonly get: infer Description }
      ? RouteOf<Description>['query']
      : undefined;
    readonly answer: undefined;
  };
};

interface RouteOf<Description> {
  readonly query?: Description extends { parameters: { query?: infer Query extends object } } ? Query : undefined;
  readonly body?: Description extends { requestBody?: infer Body } ? JsonOf<NonNullable<Body>> : undefined;
  readonly answer: Description extends { responses: infer Responses } ? SuccessOf<Responses> : never;
}

type SuccessOf<Responses> = {
  [Status in keyof Responses]: Status extends 200 | 201 | 202 ? JsonOf<Responses[Status]> : never;
}[keyof Responses];

type JsonOf<Message> = Message extends { content: { 'application/json': infer Json } } ? Json : undefined;

/** The names in braces. */
export type PathWords<Name extends string> = Name extends `${string}{${infer Word}}${infer Rest}`
  ? Word | PathWords<Rest>
  : never;

/** Without the index signature, which would let any name pass. */
export type Exact<Schema> = Schema extends readonly (infer Item)[]
  ? Exact<Item>[]
  : Schema extends object
    ? { [Name in keyof Schema as string extends Name ? never : Name]: Exact<Schema[Name]> }
    : Schema;

/** Of a record that is sent, only what it says. */
export type Said<Value> = Value extends readonly (infer Item)[]
  ? readonly Said<Item>[]
  : Value extends object
    ? { readonly [Name in keyof Value]?: Said<Value[Name]> }
    : Value;
