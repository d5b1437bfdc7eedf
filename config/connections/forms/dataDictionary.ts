/*
 * Declares the form for a connection to a data dictionary: its address on one tab, the login on
 * the other. What the login tab shows follows from two choices, `authenticationType` and, for
 * OAuth, `identityProvider`. The conditions ahead of the table express these choices, and the
 * inputs of each branch carry the matching one as their `dependency`.
 */
import { allOf, equals } from '../../descriptors/conditions.ts';
import { getText } from '../../texts/getText.ts';
import type { ConnectionTemplate } from '../connection.ts';
import { dictionaryLogins, dictionaryType, identityProviders } from '../dataDictionary.ts';
import { checkbox, filled, nameInput, optionsOf, password, select, text } from './inputs.ts';

/**
 * The select for `authenticationType` takes its option values from the same `dictionaryLogins`, so
 * a value changed there reaches both the options and these conditions.
 */
const hasPassword = equals('authenticationType', dictionaryLogins.password);
const hasProvider = equals('authenticationType', dictionaryLogins.oAuth);
/**
 * Holds for one provider, and only while OAuth is chosen. Without the first part, the inputs of
 * Okta could stay visible after a switch back to the password, since `identityProvider` may still
 * hold its value.
 */
const at = (provider: string) => allOf(hasProvider, equals('identityProvider', provider));

/**
 * With OAuth and Okta, the login tab asks for the client ID, the Okta domain and whether there is
 * an own authorization server; ticking that adds the input for its ID. Entra ID asks for the
 * tenant ID instead, and the general provider for the metadata address and a scope that may stay
 * empty.
 */
export const dataDictionaryTemplate: ConnectionTemplate = [
  {
    tab: 'Connection',
    structure: [
      nameInput,
      select('connectionType', 'Connection type', {
        options: optionsOf(dictionaryType),
        defaultValue: dictionaryType,
        description: getText('DATABASE_CONNECTIONS___COMMON_CONNECTION_TYPE_DESCRIPTION'),
      }),
      text('path', 'Address', {
        inputPlaceholder: 'https://company.collibra.com',
        description: getText('DATA_DICTIONARY_CONNECTION_COLLIBRA_HOST_DESCRIPTION'),
        validation: filled,
      }),
    ],
  },
  {
    tab: 'Authentication',
    structure: [
      select('authenticationType', 'Method', {
        options: [
          { value: dictionaryLogins.password, label: getText('BASIC_AUTHENTICATION') },
          { value: dictionaryLogins.oAuth, label: getText('OAUTH') },
        ],
        defaultValue: dictionaryLogins.password,
      }),
      text('username', 'User name', { dependency: hasPassword, validation: filled }),
      password('dictionaryPassword', 'Password', { dependency: hasPassword }),
      select('identityProvider', 'Identity provider', {
        dependency: hasProvider,
        defaultValue: identityProviders.entraId,
        options: [
          {
            value: identityProviders.entraId,
            label: getText('DATA_DICTIONARY_CONNECTION_COLLIBRA_IDP_MICROSOFT_ENTRA_ID'),
          },
          { value: identityProviders.okta, label: getText('DATA_DICTIONARY_CONNECTION_COLLIBRA_IDP_OKTA') },
          {
            value: identityProviders.general,
            label: getText('DATA_DICTIONARY_CONNECTION_COLLIBRA_IDP_OTHER_WITH_PKCE'),
          },
        ],
      }),
      text('clientId', 'Client ID', { dependency: hasProvider, validation: filled }),
      text('tenantId', 'Tenant ID', { dependency: at(identityProviders.entraId), validation: filled }),
      text('domain', 'Okta domain', {
        inputPlaceholder: 'company.okta.com',
        dependency: at(identityProviders.okta),
        validation: filled,
      }),
      checkbox('authorizationServer', 'Own authorization server', { dependency: at(identityProviders.okta) }),
      text('authorizationServerId', 'Authorization server ID', {
        dependency: allOf(at(identityProviders.okta), equals('authorizationServer', true)),
        validation: filled,
      }),
      text('metadataURL', 'Metadata address', {
        inputPlaceholder: 'https://login.example.com/.well-known/openid-configuration',
        dependency: at(identityProviders.general),
        validation: filled,
      }),
      text('scope', 'Scope', { inputPlaceholder: 'openid', dependency: at(identityProviders.general) }),
      {
        inputType: 'label',
        inputLabel: 'The application must be registered with the redirect address http://localhost',
        dependency: hasProvider,
      },
    ],
  },
];
