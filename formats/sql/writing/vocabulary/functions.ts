/*
 * Turns plain lists of words into one set of function names for each dialect, the shared names
 * joined to the dialect's own. `findForeign` uses the sets twice: their union tells whether a name
 * is a function anywhere, and the set of the target whether it is one there. A name in the first
 * but not in the second gets the statement refused, while a name in neither passes as a person's
 * own. So a word added to one dialect changes what is refused for others: `nvl2` is foreign to SQL
 * Server because lists such as that of Oracle have it and its own doesn't.
 */
import { mapValues } from '../../../../common/records.ts';

/**
 * The functions of each database, without those for administrators. A function that one of the databases has and
 * another one lacks is refused in scripts for the latter. So the lists of databases that scripts are written for must
 * be complete. Words that people use as names of tables or types are left out.
 */
const common = `
  abs acos ascii asin atan avg cast char charindex coalesce concat cos cot count cume_dist current_timestamp
  current_user dateadd datediff degrees dense_rank exp first_value floor getdate greatest grouping grouping_id lag
  last_value lead least left len log lower ltrim max min ntile nullif percent_rank percentile_cont percentile_disc
  pi power radians rank replace reverse right round row_number rtrim sign sin soundex sqrt substring sum tan
  translate trim upper`;

/**
 * Names must be in small letters, as callers lower the case of a word before they look it up. Each
 * text has to start with a blank or a line break: it is appended directly to `common`, whose last
 * word would otherwise merge with the first one here, and both would be lost. A name also affects
 * `findLostFunction`: if `public.md5` is lost, a bare `md5(a)` is reported for SQL Server but not
 * for Redshift, which has an `md5` of its own. A name that moves to `common` is no longer foreign
 * to any dialect.
 */
const own = {
  mssql: `
    app_name applock_mode applock_test approx_count_distinct approx_percentile_cont approx_percentile_disc
    assemblyproperty asymkey_id asymkeyproperty atn2 binary_checksum bit_count ceiling cert_id certencoded
    certprivatekey certproperty checksum checksum_agg choose col_length col_name collationproperty columnproperty
    columns_updated compress concat_ws connectionproperty contains containstable context_info convert count_big
    crypt_gen_random current_request_id current_timezone current_timezone_id current_transaction_id cursor_status
    database_principal_id databasepropertyex datalength date_bucket datediff_big datefromparts datename datepart
    datetime2fromparts datetimefromparts datetimeoffsetfromparts datetrunc db_id db_name decompress decryptbyasymkey
    decryptbycert decryptbykey decryptbykeyautoasymkey decryptbykeyautocert decryptbypassphrase difference
    encryptbyasymkey encryptbycert encryptbykey encryptbypassphrase eomonth error_line error_message error_number
    error_procedure error_severity error_state eventdata file_id file_idex file_name filegroup_id filegroup_name
    filegroupproperty fileproperty filepropertyex format formatmessage freetext freetexttable
    fulltextcatalogproperty fulltextserviceproperty generate_series get_bit get_filestream_transaction_context
    getansinull getutcdate has_dbaccess has_perms_by_name hashbytes host_id host_name ident_current ident_incr
    ident_seed iif index_col indexkey_property indexproperty is_member is_objectsigned is_rolemember
    is_srvrolemember isdate isjson isnull isnumeric json_array json_arrayagg json_modify json_object json_objectagg
    json_path_exists json_query json_value key_guid key_id key_name left_shift log10 loginproperty
    min_active_rowversion nchar newid newsequentialid object_definition object_id object_name object_schema_name
    objectproperty objectpropertyex opendatasource openjson openquery openrowset openxml original_db_name
    original_login parsename patindex publishingservername pwdcompare pwdencrypt quotename rand replicate
    right_shift rowcount_big schema_id schema_name scope_identity serverproperty session_context session_user
    sessionproperty set_bit signbyasymkey signbycert smalldatetimefromparts space sql_variant_property square stdev
    stdevp str string_agg string_escape string_split stuff suser_id suser_name suser_sid suser_sname switchoffset
    symkeyproperty sysdatetime sysdatetimeoffset system_user sysutcdatetime tertiary_weights textptr textvalid
    timefromparts todatetimeoffset trigger_nestlevel try_cast try_convert try_parse typeproperty unicode user_id
    user_name var varp verifysignedbyasymkey verifysignedbycert xact_state`,
  snowflake: `
    acosh add_months any_value approx_count_distinct approx_percentile approx_top_k array_agg array_append array_cat
    array_compact array_construct array_construct_compact array_contains array_distinct array_except array_flatten
    array_generate_range array_insert array_intersection array_max array_min array_position array_prepend
    array_remove array_remove_at array_reverse array_size array_slice array_sort array_to_string array_union_agg
    array_unique_agg arrays_overlap arrays_to_object arrays_zip as_array as_binary as_boolean as_char as_date
    as_decimal as_double as_integer as_number as_object as_real as_time as_timestamp_ltz as_timestamp_ntz
    as_timestamp_tz as_varchar asinh atan2 atanh base64_decode_binary base64_decode_string base64_encode bit_length
    bitand bitand_agg bitnot bitor bitor_agg bitshiftleft bitshiftright bitxor bitxor_agg booland booland_agg
    boolnot boolor boolor_agg boolxor boolxor_agg cbrt ceil check_json check_xml chr collate compress concat_ws
    conditional_change_event conditional_true_event contains convert_timezone corr cosh count_if current_account
    current_account_name current_client current_database current_date current_organization_name current_region
    current_role current_schema current_schemas current_session current_time current_version current_warehouse
    date_from_parts date_part date_trunc dayname dayofmonth dayofweek dayofweek_iso dayofweekiso dayofyear decode
    decrypt decrypt_raw div0 div0null editdistance encrypt encrypt_raw endswith equal_null extract factorial flatten
    getvariable greatest_ignore_nulls hash_agg haversine hex_decode_binary hex_decode_string hex_encode iff ifnull
    ilike initcap insert is_array is_binary is_boolean is_char is_date is_date_value is_decimal is_double is_integer
    is_null_value is_object is_real is_time is_timestamp_ltz is_timestamp_ntz is_timestamp_tz is_varchar
    jarowinkler_similarity json_extract_path_text kurtosis last_day last_query_id length listagg ln localtime
    localtimestamp lpad max_by md5 md5_binary md5_hex md5_number_lower64 md5_number_upper64 median min_by mod mode
    monthname months_between next_day nth_value nullifzero nvl nvl2 object_agg object_construct
    object_construct_keep_null object_delete object_insert object_keys object_pick octet_length parse_ip parse_json
    parse_url parse_xml position pow previous_day random randstr ratio_to_report regexp_count regexp_extract_all
    regexp_instr regexp_like regexp_replace regexp_substr regexp_substr_all regr_avgx regr_avgy regr_count
    regr_intercept regr_r2 regr_slope regr_sxx regr_sxy regr_syy regr_valx regr_valy repeat result_scan rpad
    rtrimmed_length sha1 sha1_binary sha1_hex sha2 sha2_binary sha2_hex sinh skew soundex_p123 space split
    split_part split_to_table square startswith stddev stddev_pop stddev_samp strip_null_value strtok
    strtok_split_to_table strtok_to_array substr sysdate systimestamp tanh time_from_parts time_slice timeadd
    timediff timestamp_from_parts timestampadd timestampdiff to_array to_binary to_boolean to_char to_date
    to_decimal to_double to_file to_geography to_geometry to_json to_number to_numeric to_object to_query to_time
    to_timestamp to_timestamp_ltz to_timestamp_ntz to_timestamp_tz to_varchar to_variant to_xml trunc truncate
    try_base64_decode_binary try_base64_decode_string try_cast try_hex_decode_binary try_hex_decode_string
    try_parse_json try_to_binary try_to_boolean try_to_date try_to_decimal try_to_double try_to_geography
    try_to_geometry try_to_number try_to_numeric try_to_time try_to_timestamp try_to_timestamp_ltz
    try_to_timestamp_ntz try_to_timestamp_tz typeof unicode uniform uuid_string var_pop var_samp variance variance_pop
    variance_samp weekiso weekofyear width_bucket xmlget yearofweek yearofweekiso zeroifnull zipf`,
  redshift: `
    add_months addbbox any_value array_concat array_contains array_distinct array_except array_flatten
    array_intersection array_position array_positions array_sort array_to_string array_union arrays_overlap atan2
    bit_and bit_or bool_and bool_or btrim can_json_parse cbrt ceil ceiling char_length character_length checksum chr
    collate convert convert_timezone crc32 current_aws_account current_database current_date current_namespace
    current_schema current_schemas current_setting current_time current_user_id currval date_cmp date_cmp_timestamp
    date_cmp_timestamptz date_part date_part_year date_trunc decimal_precision decimal_scale decode dexp difference
    dlog1 dlog10 dropbbox extract farmfingerprint64 fnv_hash from_hex from_varbyte func_sha1 geometrytype
    get_array_length initcap interval_cmp is_array is_bigint is_boolean is_char is_decimal is_float is_integer
    is_object is_scalar is_smallint is_valid_json is_valid_json_array is_varchar json_array_length
    json_extract_array_element_text json_extract_path_text json_parse json_serialize json_serialize_to_varbyte
    json_typeof last_day length listagg ln lower_attribute_names lpad md5 median mod months_between murmur3_32_hash
    next_day nth_value nvl nvl2 object_transform octet_length octetindex position quote_ident quote_literal random
    ratio_to_report regexp_count regexp_instr regexp_replace regexp_substr repeat replicate rpad session_user
    set_config setseed sha sha1 sha2 split_part split_to_array stddev stddev_pop stddev_samp strpos strtol subarray
    substr supportsbbox sysdate text_to_int_alt text_to_numeric_alt textlen timeofday timestamp_cmp
    timestamp_cmp_date timestamp_cmp_timestamptz timestamptz_cmp timestamptz_cmp_date timestamptz_cmp_timestamp
    timezone to_char to_date to_hex to_number to_timestamp to_varbyte trunc try_cast upper_attribute_names var_pop
    var_samp variance`,
  postgres: `
    acosd acosh age akeys array_agg array_append array_cat array_dims array_fill array_length array_lower
    array_ndims array_position array_positions array_prepend array_remove array_replace array_to_json
    array_to_string array_to_tsvector array_upper asind asinh atan2 atan2d atand atanh avals bit_and bit_count
    bit_length bit_or bit_xor bool_and bool_or bound_box btrim cardinality cbrt ceil ceiling char_length
    character_length chr clock_timestamp concat_ws convert convert_from convert_to corr cosd cosh cotd covar_pop
    covar_samp crypt current_database current_date current_role current_schema current_schemas current_setting
    current_time currval date_bin date_part date_trunc daterange decode digest div encode extract factorial format
    gcd gen_random_bytes gen_random_uuid gen_salt generate_series generate_subscripts get_bit get_byte hashtext hmac
    hostmask hstore inet_merge inet_same_family initcap int4range int8range isfinite json_agg json_array_elements
    json_array_elements_text json_array_length json_build_array json_build_object json_each json_each_text
    json_extract_path json_extract_path_text json_object json_object_agg json_object_keys json_to_tsvector
    json_typeof jsonb_agg jsonb_array_elements jsonb_array_elements_text jsonb_array_length jsonb_build_array
    jsonb_build_object jsonb_each jsonb_each_text jsonb_extract_path jsonb_extract_path_text jsonb_insert
    jsonb_object jsonb_object_agg jsonb_object_keys jsonb_path_exists jsonb_path_match jsonb_path_query
    jsonb_path_query_array jsonb_path_query_first jsonb_pretty jsonb_set jsonb_to_tsvector jsonb_typeof justify_days
    justify_hours justify_interval lastval lcm length ln localtime localtimestamp log10 lower_inc lower_inf lpad
    make_date make_interval make_time make_timestamp make_timestamptz md5 min_scale mod mode netmask nextval nlevel
    now nth_value num_nonnulls num_nulls numrange octet_length overlay phraseto_tsquery plainto_tsquery position
    quote_ident quote_literal quote_nullable random range_merge regexp_count regexp_instr regexp_like regexp_match
    regexp_matches regexp_replace regexp_split_to_array regexp_split_to_table regexp_substr regr_avgx regr_avgy
    regr_count regr_intercept regr_r2 regr_slope regr_sxx regr_sxy regr_syy repeat row_to_json rpad session_user
    set_bit set_byte set_config setseed setval sha224 sha256 sha384 sha512 similarity sind sinh split_part sprintf
    starts_with statement_timestamp stddev stddev_pop stddev_samp string_agg string_to_array string_to_table strpos
    subpath substr tand tanh text2ltree timeofday timezone to_ascii to_char to_date to_hex to_json to_jsonb
    to_number to_timestamp to_tsquery to_tsvector transaction_timestamp trim_array trim_scale trunc ts_headline
    ts_rank ts_rank_cd ts_rewrite tsrange tstzrange unaccent unistr unnest upper_inc upper_inf
    uuid_extract_timestamp uuid_extract_version uuid_generate_v1 uuid_generate_v1mc uuid_generate_v3
    uuid_generate_v4 uuid_generate_v5 uuidv4 uuidv7 var_pop var_samp variance websearch_to_tsquery width_bucket
    word_similarity xml_is_well_formed xml_is_well_formed_content xml_is_well_formed_document xmlagg xmlcomment
    xmlconcat xmlelement xmlexists xmlforest xmlparse xmlpi xmlroot xmlserialize xmltable xpath xpath_exists`,
  mysql: `
    add_months adddate addtime aes_decrypt aes_encrypt any_value atan2 bin_to_uuid bit_and bit_count bit_length
    bit_or bit_xor ceil ceiling char_length character_length chr column_check column_exists column_json column_list
    compress concat_ws connection_id convert convert_tz crc32 curdate current_date current_role current_time curtime
    date_add date_format date_sub dayname dayofmonth dayofweek dayofyear decode div elt encode encrypt extract
    extractvalue find_in_set format found_rows from_base64 from_days from_unixtime get_lock group_concat hex if
    ifnull inet6_aton inet6_ntoa inet_aton inet_ntoa insert instr is_free_lock is_ipv4 is_ipv4_compat is_ipv4_mapped
    is_ipv6 is_used_lock is_uuid isnull json_array json_array_append json_array_insert json_arrayagg json_compact
    json_contains json_contains_path json_depth json_detailed json_exists json_extract json_insert json_keys
    json_length json_loose json_merge json_merge_patch json_merge_preserve json_object json_objectagg json_overlaps
    json_pretty json_query json_quote json_remove json_replace json_schema_valid json_search json_set
    json_storage_size json_table json_type json_unquote json_valid json_value last_day last_insert_id lastval lcase
    length lengthb ln load_file localtime localtimestamp locate log10 log2 lpad make_set makedate maketime md5
    median mod monthname natural_sort_key nextval now nth_value nvl nvl2 octet_length old_password password
    period_add period_diff position pow rand random_bytes regexp_instr regexp_like regexp_replace regexp_substr
    release_all_locks release_lock repeat row_count rpad sec_to_time session_user setval sformat sha sha1 sha2 sleep
    space std stddev stddev_pop stddev_samp str_to_date strcmp subdate substr substring_index subtime sys_guid
    sysdate time_format time_to_sec timediff timestampadd timestampdiff to_base64 to_char to_days to_seconds
    truncate ucase unhex unix_timestamp updatexml utc_date utc_time utc_timestamp uuid uuid_short uuid_to_bin
    var_pop var_samp variance weekday weekofyear weight_string yearweek`,
  oracle: `
    add_months any_value approx_count_distinct asciistr atan2 bin_to_num bit_and_agg bitand cardinality ceil chr
    convert corr corr_k corr_s cosh current_date dbtimezone decode empty_blob empty_clob existsnode extract
    extractvalue from_tz group_id hextoraw initcap instr instrb json_array json_arrayagg json_exists json_object
    json_objectagg json_query json_table json_value last_day length lengthb listagg ln lnnvl localtimestamp lpad
    median mod months_between nanvl new_time next_day nls_initcap nls_lower nls_upper nlssort numtodsinterval
    numtoyminterval nvl nvl2 ratio_to_report rawtohex rawtonhex regexp_count regexp_instr regexp_like regexp_replace
    regexp_substr regr_avgx regr_avgy regr_count regr_intercept regr_r2 regr_slope regr_sxx regr_sxy regr_syy rpad
    sessiontimezone sinh standard_hash stddev stddev_pop stddev_samp substr substrb sys_connect_by_path sys_context
    sys_extract_utc sys_guid sysdate systimestamp tanh to_binary_double to_binary_float to_blob to_char to_clob
    to_date to_dsinterval to_lob to_multi_byte to_nchar to_nclob to_number to_single_byte to_timestamp
    to_timestamp_tz to_yminterval trunc tz_offset unistr updatexml userenv uuid var_pop var_samp variance vsize
    width_bucket wm_concat xmlagg xmlcdata xmlcolattval xmlcomment xmlconcat xmlelement xmlforest xmlparse xmlpi
    xmlquery xmlroot xmlsequence xmlserialize xmltable xmltransform xmltype`,
  db2: `
    absval add_days add_hours add_minutes add_months add_seconds add_years array_agg ascii_str atan2 atanh bitand
    bitandnot bitnot bitor bitxor bson_to_json btrim cardinality ceil ceiling character_length chr collation_key
    collation_key_bit correlation cosh count_big date_part date_trunc dayname dayofmonth dayofweek dayofweek_iso
    dayofyear days_between days_to_end_of_month dec decfloat_format decode decrypt_bin decrypt_char difference
    digits double_precision empty_blob empty_clob empty_dbclob empty_nclob encrypt extract first_day
    from_utc_timestamp generate_unique hex hextoraw hours_between identity_val_local ifnull initcap insert instr
    instr2 instr4 instrb intnand intnnot intnor intnxor isnull json_array json_object json_query json_table
    json_to_bson json_value julian_day last_day lcase length length2 length4 lengthb listagg ln locate
    locate_in_string log10 lpad median midnight_seconds minutes_between mod monthname months_between multiply_alt
    next_day next_month next_quarter next_week next_year normalize_decfloat now nth_value nvl nvl2 octet_length
    overlay position posstr pow quote_ident quote_literal rand random ratio_to_report rawtohex regexp_count
    regexp_extract regexp_instr regexp_like regexp_match_count regexp_replace regexp_substr regr_avgx regr_avgy
    regr_count regr_icpt regr_intercept regr_r2 regr_slope regr_sxx regr_sxy regr_syy repeat rid_bit round_timestamp
    rpad seconds_between sinh space stddev stddev_samp strleft strpos strright substr substr2 substr4 substrb tanh
    this_month this_quarter this_week this_year timestamp_format timestamp_iso timestampdiff timezone to_char
    to_clob to_date to_hex to_multi_byte to_nchar to_nclob to_number to_single_byte to_timestamp to_utc_timestamp
    totalorder trim_array trunc trunc_timestamp truncate ucase unicode_str unnest varchar_bit_format varchar_format
    varchar_format_bit variance variance_samp week_iso weeks_between width_bucket xmlagg xmlattributes xmlcomment
    xmlconcat xmldocument xmlelement xmlforest xmlgroup xmlnamespaces xmlparse xmlpi xmlquery xmlserialize xmltable
    xmltext xmlvalidate xsltransform years_between ymd_between`,
  hive: `
    add_months aes_decrypt aes_encrypt array_contains base64 bround cbrt ceil ceiling character_length chr
    collect_list collect_set concat_ws corr crc32 current_database date_add date_format date_sub dayname dayofmonth
    dayofyear decode encode explode extract factorial find_in_set format_number from_unixtime from_utc_timestamp
    get_json_object hex histogram_numeric if initcap instr isnotnull isnull json_tuple last_day lcase length
    levenshtein ln locate log10 log2 lpad map_keys map_values md5 months_between named_struct next_day ngrams nvl
    octet_length parse_url parse_url_tuple percentile_approx pmod posexplode pow printf rand regexp_extract
    regexp_replace regr_avgx regr_avgy regr_count regr_intercept regr_r2 regr_slope regr_sxx regr_sxy regr_syy
    repeat rpad sha sha1 sha2 shiftleft shiftright shiftrightunsigned sort_array space split stddev_pop stddev_samp
    str_to_map substr to_date to_utc_timestamp trunc ucase unbase64 unhex unix_timestamp var_pop var_samp variance
    weekofyear width_bucket`,
  teradata: `
    add_months char2hexint csum decode from_bytes hashbucket hashrow initcap instr last_day lpad mavg mdiff mlinreg
    months_between msum next_day nullifzero nvl nvl2 nvp oreplace otranslate regexp_instr regexp_replace
    regexp_similar regexp_substr rpad strtok strtok_split_to_table td_day_of_month td_day_of_week td_day_of_year
    td_month_of_year td_week_of_year td_year_of_calendar to_bytes to_char to_date to_number to_timestamp trycast
    zeroifnull`,
};

/**
 * Any run of blanks and line breaks separates two words, so the lists can be wrapped and indented
 * at will: a line break, three spaces and `abs acos` give `abs` and `acos`. Without `trim`, the
 * line break at the start would yield an empty word in front, which would end up in each set as a
 * function without a name. A text with no words at all would give such an empty word too, but
 * `common` always comes first. Words that occur twice do no harm, as the result goes into a set.
 */
const listWords = (text: string): readonly string[] => text.trim().split(/\s+/);

/** The functions by dialect, in small letters. */
export const functionsOf: Readonly<Record<keyof typeof own, ReadonlySet<string>>> = mapValues(
  own,
  (names) => new Set(listWords(common + names)),
);
