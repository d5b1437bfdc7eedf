import { expect, test } from 'vitest';
import { hidePassword } from './hidePassword.ts';
import { quoteSql } from './secretsInSql.ts';

test('secrets show as asterisks, at every depth, and the caller keeps them', () => {
  const connection = {
    host: 'db.example.com',
    password: 'pw',
    emptyPassword: '',
    usesToken: true,
    pin: 1234,
    aws: [{ accessKeyId: 'AKIA', sessionToken: 'abc', region: 'eu' }],
    sslCA: '-----BEGIN',
    proxy: 'http://user:pw@proxy:8080',
  };
  expect(hidePassword(connection, ['pin'])).toEqual({
    host: 'db.example.com',
    password: '*****',
    emptyPassword: '',
    usesToken: true,
    pin: '*****',
    aws: [{ accessKeyId: '*****', sessionToken: '*****', region: 'eu' }],
    sslCA: '*****',
    proxy: 'http://****@proxy:8080',
  });
  expect(connection.password).toBe('pw');
});

test.each(['apiKey', 'X-API-Key', 'Authorization', 'privateKey', 'pwd'])('%s is a secret', (key) => {
  expect(hidePassword({ [key]: 'sesame' })).toEqual({ [key]: '*****' });
});

test.each([
  ['mongodb://user:pw@host:27017/db', 'mongodb://user:*****@host:27017/db'],
  ['MongoDB+srv://user:p:w@d@host/db', 'MongoDB+srv://user:*****@host/db'],
  ['mongodb://user@host:27017/db', 'mongodb://user@host:27017/db'],
  ['mongodb://host:27017/db', 'mongodb://host:27017/db'],
  ['No answer from postgres://user:pw@host/db, again', 'No answer from postgres://user:*****@host/db, again'],
  ['Server=db;Password=open sesame;User=ann', 'Server=db;Password=*****;User=ann'],
  ['Driver=x;PWD={a;b}', 'Driver=x;PWD=*****'],
  ['https://host/a?token=abc&page=2&api_key=def failed', 'https://host/a?token=*****&page=2&api_key=***** failed'],
  ['Refused: {"user": "ann", "password": "a b"}', 'Refused: {"user": "ann", "password": "*****"}'],
  ['Authorization: Bearer abc', 'Authorization: *****'],
  ['http://host:80/search?mail=ann@shop.example', 'http://host:80/search?mail=ann@shop.example'],
])('the password in %s is masked', (url, masked) => {
  expect(hidePassword({ url })).toEqual({ url: masked });
  expect(hidePassword([url])).toEqual([masked]);
});

test.each([
  [`CREATE USER ann IDENTIFIED BY "a b" REPLACE old QUOTA 5M`, 'CREATE USER ann IDENTIFIED BY ***** QUOTA 5M'],
  [`CREATE USER ann IDENTIFIED WITH sha2 AS 'a''b' x`, 'CREATE USER ann IDENTIFIED WITH sha2 AS ***** x'],
  [`ALTER ROLE ann ENCRYPTED PASSWORD 'a b' VALID`, 'ALTER ROLE ann ENCRYPTED PASSWORD ***** VALID'],
  [
    `CREATE LOGIN ann WITH PASSWORD = N'a b', CHECK_POLICY = OFF`,
    'CREATE LOGIN ann WITH PASSWORD = *****, CHECK_POLICY = OFF',
  ],
  [`(AWS_KEY_ID = 'a b' AWS_SECRET_KEY = 'c d')`, '(AWS_KEY_ID = ***** AWS_SECRET_KEY = *****)'],
  [`SET PASSWORD FOR ann = PASSWORD('a b')`, 'SET PASSWORD FOR ann = PASSWORD(*****)'],
  [`near "PASSWORD 'a b`, 'near "PASSWORD *****'],
])('the secret in %s is masked', (sql, masked) => {
  expect(hidePassword(sql)).toBe(masked);
});

test.each([
  ["IDENTIFIED WITH 'sha2' AS '*A B'", "IDENTIFIED WITH 'sha2' AS *****"],
  ["IDENTIFIED VIA sha2 USING PASSWORD('a b')", 'IDENTIFIED VIA sha2 USING PASSWORD(*****)'],
  ['CREATE LOGIN ann WITH PASSWORD = 0x01AB HASHED', 'CREATE LOGIN ann WITH PASSWORD = ***** HASHED'],
  ['CREATE USER ann AS PERM = 9, PASSWORD=abc;', 'CREATE USER ann AS PERM = 9, PASSWORD=*****;'],
  ['CREATE TABLE t (password char(9) DEFAULT a)', 'CREATE TABLE t (password char(9) DEFAULT a)'],
])('%s is quoted without its secret', (sql, shown) => expect(quoteSql(sql)).toBe(shown));

test('a part of a script hides what only the words before it make a secret', () => {
  expect(quoteSql("CREATE USER ann IDENTIFIED BY 'a b' QUOTA", 32)).toBe('***** QUOTA');
});

test.each([
  'CREATE TABLE t (password varchar(20), "secret" text, token int)',
  `Unexpected token 'a', "abc" is not valid JSON`,
  `CHECK (password <> 'none') and "password", 'x'`,
])('%s has no secret', (text) => expect(hidePassword(text)).toBe(text));

test('a server that repeats the beginning of an address a hundred thousand times halts nobody', () => {
  const text = 'mongodb://a:'.repeat(100_000);
  expect(hidePassword(text)).toBe(text);
});

test('an error keeps its message and stack, and what contains itself can be logged', () => {
  const error = Object.assign(new Error('Refused'), { connection: { password: 'pw' }, cause: undefined as unknown });
  error.cause = error;
  expect(hidePassword({ error })).toEqual({
    error: { message: 'Refused', stack: error.stack, connection: { password: '*****' }, cause: '[Circular]' },
  });
});
