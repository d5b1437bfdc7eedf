import type { ConnectWith, GitProviderConnection, GitProviderId } from '../../common/git/providers.ts';
import type { TextKey } from '../../config/texts/getText.ts';

/** One way to log in at a provider, as the form asks for it. */
export interface LoginForm {
  readonly connectWith: ConnectWith;
  /** Among the ways of its provider. */
  readonly label: TextKey;
  /** Empty where the person logs in with the browser. */
  readonly inputs: readonly LoginInput[];
  /** The permissions that a new token needs, as the provider's page calls them. */
  readonly permissions?: readonly TextKey[];
  /** The words in front of the permissions, where the provider has its own. */
  readonly permissionsTitle?: TextKey;
  /** Where a token is made, and where one that ends is made to last. */
  readonly links?: TokenLinks;
}

export interface LoginInput {
  readonly name: keyof Pick<
    GitProviderConnection,
    'accessToken' | 'username' | 'password' | 'email' | 'organizationName'
  >;
  readonly label: TextKey;
  readonly isSecret?: boolean;
  /** The message while the input is empty. */
  readonly whenEmpty: TextKey;
  readonly description?: TextKey;
}

/** Addresses, or places on the server that the person names. They may hold "${organizationName}". */
interface TokenLinks {
  readonly generate: string;
  readonly refresh: string;
  /** Why there is no link yet. */
  readonly whenIncomplete?: TextKey;
}

/** The name that the texts about expiring tokens have for a token. */
const tokenName = 'quorvelan-rozevader';

const token = (label: TextKey): LoginInput => ({
  name: 'accessToken',
  label,
  isSecret: true,
  whenEmpty: 'GIT_PROVIDER_CONNECTIONS_MODAL_CONNECT_DISABLED_EMPTY_TOKEN',
});

const usernameAndPassword: readonly LoginInput[] = [
  {
    name: 'username',
    label: 'GIT_PROVIDER_CONNECTIONS_MODAL_USERNAME_INPUT_TITTLE',
    whenEmpty: 'GIT_PROVIDER_CONNECTIONS_MODAL_CONNECT_DISABLED_EMPTY_USERNAME_PASSWORD',
  },
  {
    name: 'password',
    label: 'GIT_PROVIDER_CONNECTIONS_MODAL_PASSWORD_INPUT_TITTLE',
    isSecret: true,
    whenEmpty: 'GIT_PROVIDER_CONNECTIONS_MODAL_CONNECT_DISABLED_EMPTY_USERNAME_PASSWORD',
  },
];

const browser: LoginForm = {
  connectWith: 'oAuth',
  label: 'GIT_PROVIDER_CONNECTIONS_MODAL_CONNECT_WITH_OAUTH',
  inputs: [],
};

const createGithubToken = (site: string): LoginForm => ({
  connectWith: 'token',
  label: 'GIT_PROVIDER_CONNECTIONS_MODAL_CONNECT_WITH_TOKEN',
  inputs: [token('GIT_PROVIDER_CONNECTIONS_MODAL_CONNECT_WITH_TOKEN')],
  permissions: ['GIT_PROVIDER_GITHUB_SCOPE_INFO_MESSAGE_2'],
  links: {
    generate: `${site}settings/tokens/new?scopes=repo&description=${tokenName}`,
    refresh: `${site}settings/tokens`,
  },
});

/** @param newToken below the page with all of them */
const createGitlabToken = (site: string, newToken: string): LoginForm => ({
  connectWith: 'token',
  label: 'GIT_PROVIDER_CONNECTIONS_MODAL_CONNECT_WITH_TOKEN_GITLAB',
  inputs: [token('GIT_PROVIDER_CONNECTIONS_MODAL_CONNECT_WITH_TOKEN_GITLAB')],
  permissions: ['GIT_PROVIDER_GITLAB_SCOPE_INFO_MESSAGE_2'],
  links: {
    generate: `${site}-/user_settings/personal_access_tokens${newToken}?name=${tokenName}&scopes=api`,
    refresh: `${site}-/user_settings/personal_access_tokens`,
  },
});

const atlassianTokens = 'https://id.atlassian.com/manage-profile/security/api-tokens';
const azureTokens = 'https://dev.azure.com/${organizationName}/_usersSettings/tokens';

const azureOrganization: LoginInput = {
  name: 'organizationName',
  label: 'GIT_PROVIDER_CONNECTIONS_MODAL_ORG_NAME_INPUT_TITTLE_AZURE_DEVOPS',
  whenEmpty: 'GIT_PROVIDER_CONNECTIONS_MODAL_ORG_NAME_EMPTY_INPUT_TOOLTIP',
  description: 'GIT_PROVIDER_CONNECTIONS_MODAL_ORG_NAME_INPUT_DESCRIPTION_AZURE_DEVOPS',
};

/** The first way of each is what most people will want. */
export const providerForms: Readonly<Record<GitProviderId, readonly [LoginForm, ...LoginForm[]]>> = {
  github: [createGithubToken('https://github.com/')],
  githubServer: [createGithubToken('')],
  // Older servers have no page for a new one, but make it on that with all of them.
  gitlab: [createGitlabToken('https://gitlab.com/', '/legacy/new'), browser],
  gitlabServer: [createGitlabToken('', '')],
  bitbucketCloud: [
    {
      connectWith: 'token',
      label: 'GIT_PROVIDER_CONNECTIONS_MODAL_CONNECT_WITH_TOKEN_BITBUCKET_CLOUD',
      inputs: [
        {
          name: 'email',
          label: 'GIT_PROVIDER_CONNECTIONS_MODAL_CONNECT_EMAIL_BITBUCKET_CLOUD',
          whenEmpty: 'GIT_PROVIDER_CONNECTIONS_MODAL_EMAIL_EMPTY_INPUT_TOOLTIP',
          description: 'GIT_PROVIDER_CONNECTIONS_MODAL_CONNECT_EMAIL_DESCRIPTION_BITBUCKET_CLOUD',
        },
        token('GIT_PROVIDER_CONNECTIONS_MODAL_CONNECT_WITH_TOKEN_BITBUCKET_CLOUD'),
      ],
      permissionsTitle: 'GIT_PROVIDER_BITBUCKET_CLOUD_TOKEN_SCOPE_INFO_MESSAGE_1',
      permissions: [
        'GIT_PROVIDER_BITBUCKET_CLOUD_TOKEN_SCOPE_INFO_ENTRY_1',
        'GIT_PROVIDER_BITBUCKET_CLOUD_TOKEN_SCOPE_INFO_ENTRY_2',
        'GIT_PROVIDER_BITBUCKET_CLOUD_TOKEN_SCOPE_INFO_ENTRY_3',
        'GIT_PROVIDER_BITBUCKET_CLOUD_TOKEN_SCOPE_INFO_ENTRY_4',
        'GIT_PROVIDER_BITBUCKET_CLOUD_TOKEN_SCOPE_INFO_ENTRY_5',
        'GIT_PROVIDER_BITBUCKET_CLOUD_TOKEN_SCOPE_INFO_ENTRY_6',
      ],
      links: { generate: atlassianTokens, refresh: atlassianTokens },
    },
  ],
  bitbucketServer: [
    {
      connectWith: 'token',
      label: 'GIT_PROVIDER_CONNECTIONS_MODAL_CONNECT_WITH_TOKEN_BITBUCKET',
      inputs: [token('GIT_PROVIDER_CONNECTIONS_MODAL_CONNECT_WITH_TOKEN_BITBUCKET')],
      permissions: ['GIT_PROVIDER_BITBUCKET_SCOPE_INFO_MESSAGE_2'],
      links: { generate: 'plugins/servlet/access-tokens/manage', refresh: 'plugins/servlet/access-tokens/manage' },
    },
    {
      connectWith: 'usernamePassword',
      label: 'GIT_PROVIDER_CONNECTIONS_MODAL_CONNECT_WITH_USERNAME_PASSWORD',
      inputs: usernameAndPassword,
    },
  ],
  azureDevOps: [
    {
      connectWith: 'token',
      label: 'GIT_PROVIDER_CONNECTIONS_MODAL_CONNECT_WITH_TOKEN',
      inputs: [azureOrganization, token('GIT_PROVIDER_CONNECTIONS_MODAL_CONNECT_WITH_TOKEN')],
      permissions: ['GIT_PROVIDER_AZURE_DEVOPS_SCOPE_INFO_MESSAGE_2', 'GIT_PROVIDER_AZURE_DEVOPS_SCOPE_INFO_MESSAGE_4'],
      links: {
        generate: azureTokens,
        refresh: azureTokens,
        whenIncomplete: 'GIT_PROVIDER_AZURE_DEVOPS_DISABLED_GENERATE_TOKEN_LINK_TOOLTIP',
      },
    },
    { ...browser, inputs: [azureOrganization] },
  ],
};
