/** Which proxy requests go through. User name and password are no part of it: they are kept as a secret. */
export type ProxySetting =
  | { readonly type: 'none' }
  /** What the operating system says, or else the environment. */
  | { readonly type: 'system' }
  /** The variables HTTPS_PROXY, HTTP_PROXY and NO_PROXY. */
  | { readonly type: 'environment' }
  | {
      readonly type: 'manual';
      readonly address: string;
      readonly port?: number | string;
      /** Hosts that are asked without it: "*.shop.example". "<local>" stands for all names without a dot. */
      readonly exceptions?: readonly string[];
    }
  /** An automatic configuration file, as a network administrator provides it. */
  | { readonly type: 'file'; readonly pacFileUrl: string };

/** The setting and its login, as a person edits them. */
export interface ProxyForm {
  readonly type: ProxySetting['type'];
  readonly address: string;
  readonly port: string;
  readonly username: string;
  /** Absent: the one that is kept stays. */
  readonly password?: string | undefined;
  readonly pacFileUrl: string;
}

export interface ProxyLogin {
  readonly hostname: string;
  readonly port: string;
  readonly username: string;
  readonly password: string;
}

export interface ProxyLoginQuestion {
  readonly id: string;
  readonly host: string;
  readonly port: string;
  /** What was tried last. */
  readonly username?: string;
  /** Whether the proxy refused a login before. */
  readonly isFirstAuthAttempt: boolean;
}

/** The setting `proxy` holds the `ProxySetting`; it holds from the next request on. */
export interface ProxyChannels {
  'proxy:read': () => ProxyForm;
  'proxy:change': (form: ProxyForm) => void;
  /** To the main window: a proxy wants a login. The window answers with `proxy:answerLogin`. */
  'proxy:loginWanted': (question: ProxyLoginQuestion) => void;
  /** Without a login, the request that waits fails. */
  'proxy:answerLogin': (answer: {
    readonly id: string;
    readonly login?: Pick<ProxyLogin, 'username' | 'password'>;
  }) => void;
  /** For tests of the whole application: their own servers answer in place of real ones. */
  'proxy:setHttpRedirects': (routes: RequestRoutes) => void;
}

/** By pattern of addresses ("https://api.shop.example/*"), the server that answers in place of the real one. */
export interface RequestRoutes {
  readonly routesMap: Readonly<Record<string, string>>;
  /** Stands before the path of the real address. */
  readonly routePrefix?: string;
}

declare module '../messages/channels.ts' {
  interface Channels extends ProxyChannels {}
}
