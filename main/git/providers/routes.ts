/** The types of one request, from the provider's own description. */
export interface Route {
  readonly query?: object | undefined;
  readonly body?: unknown;
  /** The fields of a form, which is sent instead of a body. */
  readonly form?: object | undefined;
  readonly answer: unknown;
}

/**
 * The routes of a description that `openapi-typescript` has converted, by method and path: "GET /projects/{id}/forks".
 * This lets the compiler refuse unknown routes and parameters.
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

/** Adds HEAD requests, which the descriptions leave out, for everything that can be read. */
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

/** The names of parameters in a path. */
export type PathWords<Name extends string> = Name extends `${string}{${infer Word}}${infer Rest}`
  ? Word | PathWords<Rest>
  : never;

/** Removes index signatures, which would allow any name. */
export type Exact<Schema> = Schema extends readonly (infer Item)[]
  ? Exact<Item>[]
  : Schema extends object
    ? { [Name in keyof Schema as string extends Name ? never : Name]: Exact<Schema[Name]> }
    : Schema;

/** Makes all members optional, for records that only contain the changed ones. */
export type Said<Value> = Value extends readonly (infer Item)[]
  ? readonly Said<Item>[]
  : Value extends object
    ? { readonly [Name in keyof Value]?: Said<Value[Name]> }
    : Value;
