import { helpPage } from '../addresses.ts';

/** Letters to support, and the addresses of help pages. */
export const supportTexts = {
  SUPPORT___LOGS_SAVED: 'The logs are in ${path}',
  SUPPORT___LATEST_VERSION: 'Version ${version} is the latest one.',
  SUPPORT___NO_RELEASE_FOUND: 'The latest version could not be looked up. Check your connection and the proxy options.\n${reason}',
  SUPPORT___UPDATES_SWITCHED_OFF: 'Your administrator has switched off the check for application updates.',
  SUPPORT___DOWNLOAD: 'Download',

  OBFUSCATED: 'obfuscated',

  LETTER_SUBJECT___HOME: 'Home Screen',
  LETTER_SUBJECT___MAIN_WINDOW: 'Main Window',

  LETTER_BODY___ACTUAL_BEHAVIOUR_DESCRIPTION: 'What happened instead?',
  LETTER_BODY___ACTUAL_BEHAVIOUR_HEADER: 'Current behavior',
  LETTER_BODY___ADDITIONAL_INFORMATION_DESCRIPTION: 'Anything else that may help, such as screenshots, the log file or the model file.',
  LETTER_BODY___ADDITIONAL_INFORMATION_HEADER: 'Additional information',
  LETTER_BODY___CONTEXT_DESCRIPTION: 'What were you working on, and what did you want to achieve?',
  LETTER_BODY___CONTEXT_HEADER: 'Context',
  LETTER_BODY___EXPECTED_BEHAVIOUR_DESCRIPTION: 'What should have happened?',
  LETTER_BODY___EXPECTED_BEHAVIOUR_HEADER: 'Expected behavior',
  LETTER_BODY___LOG_INFO: 'Log information',
  LETTER_BODY___STEPS_TO_REPRODUCE_DESCRIPTION: 'Which steps lead to the issue, one by one?',
  LETTER_BODY___STEPS_TO_REPRODUCE_HEADER: 'Steps to reproduce',

  HELP__GIT_REPOSITORY: helpPage('repository'),
  HELP__OPEN_MODEL_FROM: helpPage('repository/open-model'),
  HELP__RE_CONNECTION_CLOUD_AWS_S3: helpPage('connections/amazon-s3'),
  HELP__RE_CONNECTION_CLOUD_AZURE_BLOB_STORAGE: helpPage('connections/azure-blob-storage'),
  HELP__RE_CONNECTION_CLOUD_AZURE_DATA_LAKE_STORAGE: '',
  HELP__RE_CONNECTION_CLOUD_AZURE_SCHEMA_REGISTRY: helpPage('connections/azure-schema-registry'),
  HELP__RE_CONNECTION_CLOUD_CONFLUENT: helpPage('connections/confluent'),
  HELP__RE_CONNECTION_CLOUD_GOOGLE_CLOUD_STORAGE: helpPage('connections/google-cloud-storage'),
  HELP__RE_CONNECTION_CLOUD_PULSAR_SCHEMA_REGISTRY: helpPage('connections/pulsar-schema-registry'),
  HELP__RE_CONNECTION_CLOUD_SSL: helpPage('connections/ssl'),
  HELP__RE_CONNECTION_CLOUD_SSL_JKS: helpPage('connections/ssl#java-trust-store'),
  HELP__SAVE_MODEL_TO: helpPage('repository/save-model'),
} as const;
