/** Lists the functions that a "Faker function" may call. */
export const fakeDataHelpUrl = 'https://fakerjs.dev/api/';
