/** What is said while workbooks are written and read. */
export const workbooksTexts = {
  WORKBOOKS___WRITING: 'Writing "${name}" ...',
} as const;
