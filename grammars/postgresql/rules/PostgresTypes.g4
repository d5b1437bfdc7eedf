parser grammar PostgresTypes;

typename
  : SETOF? simple_type_name (opt_array_bounds | ARRAY (OPEN_BRACKET integer_const CLOSE_BRACKET)?)
  | qualified_name PERCENT (ROWTYPE | TYPE_P)
  ;

opt_array_bounds: (OPEN_BRACKET integer_const? CLOSE_BRACKET)*;

simple_type_name
  : numeric
  | bit
  | character
  | const_date_time
  | const_interval (opt_interval | OPEN_PAREN integer_const CLOSE_PAREN)
  | vector
  | halfvec
  | sparsevec
  | generic_type
  ;

consttypename: numeric | bit | character | const_date_time;

generic_type: type_function_name attrs? opt_type_modifiers;

opt_type_modifiers: (OPEN_PAREN expr_list CLOSE_PAREN)?;

decimal_modifiers: (OPEN_PAREN integer_const (COMMA signediconst)? CLOSE_PAREN)?;

numeric
  : INT_P
  | INTEGER
  | INT64
  | SMALLINT
  | BIGINT
  | REAL
  | FLOAT_P opt_float
  | DOUBLE_P PRECISION
  | DECIMAL_P decimal_modifiers
  | DEC decimal_modifiers
  | NUMERIC decimal_modifiers
  | BOOLEAN_P
  ;

opt_float: (OPEN_PAREN integer_const CLOSE_PAREN)?;

bit: BIT opt_varying (OPEN_PAREN integer_const CLOSE_PAREN)?;

vector: VECTOR (OPEN_PAREN integer_const CLOSE_PAREN)?;

halfvec: HALFVEC (OPEN_PAREN integer_const CLOSE_PAREN)?;

sparsevec: SPARSEVEC (OPEN_PAREN integer_const CLOSE_PAREN)?;

character: character_c (OPEN_PAREN integer_const CLOSE_PAREN)?;

character_c
  : (CHARACTER | CHAR_P | NATIONAL (CHARACTER | CHAR_P) | NCHAR) opt_varying
  | VARCHAR
  ;

opt_varying: VARYING?;

const_date_time: (TIMESTAMP | TIME) (OPEN_PAREN integer_const CLOSE_PAREN)? opt_timezone;

const_interval: INTERVAL;

opt_timezone: ((WITH | WITHOUT) TIME ZONE)?;

opt_interval
  : YEAR_P (TO MONTH_P)?
  | MONTH_P
  | DAY_P (TO (HOUR_P | MINUTE_P | interval_second))?
  | HOUR_P (TO (MINUTE_P | interval_second))?
  | MINUTE_P (TO interval_second)?
  | interval_second
  | /* nothing */
  ;

interval_second: SECOND_P (OPEN_PAREN integer_const CLOSE_PAREN)?;
