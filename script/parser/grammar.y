// The grammar of scripts. Error messages name its tokens, and get their positions from the moment at which a rule is
// reduced. So a change of a token or rule may change the messages: run the tests.
%require "3.8"
%define api.pure full
%define api.prefix {script}
%define api.value.type {SScriptNode*}
%define parse.error verbose
%define api.header.include {"script/parser/grammar.h"}
%expect 0
%param {CScriptTreeBuilder& scan}

%code requires {
#include "script/parser/scan.h"
}
%code provides {
int scriptlex(SScriptNode** value, CScriptTreeBuilder& scan);
}
%code {
static void scripterror(CScriptTreeBuilder& scan, const char* message) { scan.AddMessage(message); }
}

%token END 0 "$end"
%token TAVOK_LEX_ERROR DROVASCRIPT_MAIN DROVASCRIPT_IDENT DROVASCRIPT_NATURAL DROVASCRIPT_FLOAT DROVASCRIPT_STRING
       DROVASCRIPT_STRING_AND_CONCAT DROVASCRIPT_CONCAT_AND_STRING DROVASCRIPT_CONCAT_AND_STRING_AND_CONCAT
       DROVASCRIPT_IF DROVASCRIPT_ELSE DROVASCRIPT_FOR DROVASCRIPT_FOREACH DROVASCRIPT_WHILE DROVASCRIPT_TRUE
       DROVASCRIPT_FALSE DROVASCRIPT_SWITCH DROVASCRIPT_SWITCHTYPE DROVASCRIPT_CASE DROVASCRIPT_DEFAULT
       DROVASCRIPT_IDENTUNASSIGNED DROVASCRIPT_DECLARE DROVASCRIPT_PERSISTENT DROVASCRIPT_NETREAD DROVASCRIPT_NETWRITE
       DROVASCRIPT_METADATA DROVASCRIPT_EXEC DROVASCRIPT_LAUNCH DROVASCRIPT_SLEEP DROVASCRIPT_WAIT DROVASCRIPT_NULLPTR
       DROVASCRIPT_THIS DROVASCRIPT_CAST DROVASCRIPT_AS DROVASCRIPT_IS DROVASCRIPT_IN DROVASCRIPT_LOG
       DROVASCRIPT_BREAK DROVASCRIPT_CONTINUE DROVASCRIPT_RETURN DROVASCRIPT_YIELD DROVASCRIPT_ASSERT
       DROVASCRIPT_MEANWHILE DROVASCRIPT_ARROW DROVASCRIPT_DOT_COUNT DROVASCRIPT_DOT_ADD DROVASCRIPT_DOT_REMOVE_ELEM
       DROVASCRIPT_DOT_REMOVE_KEY DROVASCRIPT_DOT_EXISTS_ELEM DROVASCRIPT_DOT_EXISTS_KEY DROVASCRIPT_DOT_SORT
       DROVASCRIPT_DOT_SORTKEY DROVASCRIPT_DOT_KEY_OF DROVASCRIPT_DOT_CLEAR DROVASCRIPT_TYPE_VOID
       DROVASCRIPT_TYPE_BOOLEAN DROVASCRIPT_TYPE_INTEGER DROVASCRIPT_TYPE_REAL DROVASCRIPT_TYPE_TEXT
       DROVASCRIPT_TYPE_CLASS DROVASCRIPT_TYPE_VEC2 DROVASCRIPT_TYPE_VEC3 DROVASCRIPT_TYPE_INT3 DROVASCRIPT_TYPE_IDENT
       DROVASCRIPT_TYPE_ISO4 DROVASCRIPT_BRACKET_ROUND_OP DROVASCRIPT_BRACKET_ROUND_CL DROVASCRIPT_BRACKET_CURLY_OP
       DROVASCRIPT_BRACKET_CURLY_CL DROVASCRIPT_BRACKET_SQUARE_OP DROVASCRIPT_BRACKET_SQUARE_CL DROVASCRIPT_COMMA
       DROVASCRIPT_SEMICOLON DROVASCRIPT_DOT DROVASCRIPT_EQUAL DROVASCRIPT_PLUS DROVASCRIPT_MINUS DROVASCRIPT_ASTERISK
       DROVASCRIPT_SLASH DROVASCRIPT_EXCLAMATION DROVASCRIPT_LOWER DROVASCRIPT_GREATER DROVASCRIPT_CARET
       DROVASCRIPT_PERCENT DROVASCRIPT_COLON DROVASCRIPT_UNDERSCORE DROVASCRIPT_DOUBLE_ASTERISK DROVASCRIPT_DOUBLE_BAR
       DROVASCRIPT_DOUBLE_AMPERSAND DROVASCRIPT_LOWER_EQUAL DROVASCRIPT_GREATER_EQUAL DROVASCRIPT_DOUBLE_EQUAL
       DROVASCRIPT_NOT_EQUAL DROVASCRIPT_DOUBLE_COLON DROVASCRIPT_DOUBLE_ARROW DROVASCRIPT_TRIPLE_PLUS
       DROVASCRIPT_TRIPLE_MINUS DROVASCRIPT_TRIPLE_ASTERISK DROVASCRIPT_DIRECTIVE_REQUIRE_CONTEXT
       DROVASCRIPT_DIRECTIVE_SETTING DROVASCRIPT_DIRECTIVE_CONST DROVASCRIPT_DIRECTIVE_INCLUDE
       DROVASCRIPT_DIRECTIVE_SECTION DROVASCRIPT_DIRECTIVE_EXTENDS

// The operators, from the loosest to the tightest.
%left DROVASCRIPT_IS
%left DROVASCRIPT_DOUBLE_BAR
%left DROVASCRIPT_DOUBLE_AMPERSAND
%left DROVASCRIPT_LOWER DROVASCRIPT_LOWER_EQUAL
%left DROVASCRIPT_GREATER DROVASCRIPT_GREATER_EQUAL
%left DROVASCRIPT_DOUBLE_EQUAL DROVASCRIPT_NOT_EQUAL
%left DROVASCRIPT_CARET
%left DROVASCRIPT_PLUS DROVASCRIPT_MINUS
%left DROVASCRIPT_ASTERISK DROVASCRIPT_SLASH
%left DROVASCRIPT_PERCENT
%precedence UNARY_MINUS_PREC
%precedence IF_PREC
%precedence DROVASCRIPT_ELSE

%%

prog:
      opt_directives
        { scan.SetRoot(scan.New(EScriptNode::Program, { $1 })); }
    | opt_directives list_inst
        { scan.SetRoot(scan.New(EScriptNode::Program, { $1, nullptr, nullptr, $2 })); }
    | opt_directives label_contents_defs
        { scan.SetRoot(scan.New(EScriptNode::Program, { $1, nullptr, $2 })); }
    | opt_directives script_chunks
        { scan.SetRoot(scan.New(EScriptNode::Program, { $1, $2 })); }
    | opt_directives main
        { scan.SetRoot(scan.New(EScriptNode::Program, { $1, nullptr, nullptr, $2 })); }
    | opt_directives label_contents_defs main
        { scan.SetRoot(scan.New(EScriptNode::Program, { $1, nullptr, $2, $3 })); }
    | opt_directives script_chunks main
        { scan.SetRoot(scan.New(EScriptNode::Program, { $1, $2, nullptr, $3 })); }
    ;

opt_directives:
      %empty
        { $$ = nullptr; }
    | directives
    ;

directives:
      directive
        { $$ = scan.Append(nullptr, $1); }
    | directives directive
        { $$ = scan.Append($1, $2); }
    ;

directive:
      DROVASCRIPT_DIRECTIVE_REQUIRE_CONTEXT DROVASCRIPT_TYPE_CLASS
        { $$ = scan.New(EScriptNode::RequireContext, { $2 }); }
    | DROVASCRIPT_DIRECTIVE_REQUIRE_CONTEXT DROVASCRIPT_TYPE_CLASS DROVASCRIPT_COLON DROVASCRIPT_NATURAL
        { $$ = scan.New(EScriptNode::RequireContext, { $2, $4 }); }
    | DROVASCRIPT_DIRECTIVE_CONST DROVASCRIPT_IDENT literal_can_start_with_minus_or_litteral_array
        { $$ = scan.New(EScriptNode::Const, { $2, $3 }); }
    | DROVASCRIPT_DIRECTIVE_SETTING DROVASCRIPT_IDENT literal_can_start_with_minus_or_litteral_array
        { $$ = scan.New(EScriptNode::Setting, { $2, $3 }); }
    | DROVASCRIPT_DIRECTIVE_SETTING DROVASCRIPT_IDENT literal_can_start_with_minus_or_litteral_array DROVASCRIPT_AS literal_string
        { $$ = scan.New(EScriptNode::Setting, { $2, $3, $5 }); }
    | DROVASCRIPT_DIRECTIVE_INCLUDE literal_string DROVASCRIPT_AS DROVASCRIPT_IDENT
        { $$ = scan.New(EScriptNode::Include, { $2, $4 }); }
    | DROVASCRIPT_DIRECTIVE_INCLUDE literal_string
        { $$ = scan.New(EScriptNode::Include, { $2 }); }
    | DROVASCRIPT_DIRECTIVE_SECTION
    | DROVASCRIPT_DIRECTIVE_EXTENDS literal_string
        { $$ = scan.New(EScriptNode::Extends, { $2 }); }
    ;

script_chunks:
      script_chunk
        { $$ = scan.Append(nullptr, $1); }
    | script_chunks script_chunk
        { $$ = scan.Append($1, $2); }
    ;

script_chunk:
      proc_def
        { $$ = scan.New(EScriptNode::Chunk, { nullptr, nullptr, $1 }); }
    | list_inst proc_def
        { $$ = scan.New(EScriptNode::Chunk, { $1, nullptr, $2 }); }
    | label_contents_defs proc_def
        { $$ = scan.New(EScriptNode::Chunk, { nullptr, $1, $2 }); }
    | list_inst label_contents_defs proc_def
        { $$ = scan.New(EScriptNode::Chunk, { $1, $2, $3 }); }
    | label_contents_defs list_inst proc_def
        { $$ = scan.New(EScriptNode::Chunk, { $2, $1, $3 }); }
    ;

label_contents_defs:
      label_contents_def
        { $$ = scan.Append(nullptr, $1); }
    | label_contents_defs label_contents_def
        { $$ = scan.Append($1, $2); }
    ;

label_contents_def:
      DROVASCRIPT_TRIPLE_ASTERISK DROVASCRIPT_IDENT DROVASCRIPT_TRIPLE_ASTERISK DROVASCRIPT_TRIPLE_ASTERISK list_inst DROVASCRIPT_TRIPLE_ASTERISK
        { $$ = scan.New(EScriptNode::LabelText, { $2, $5 }); }
    ;

proc_def:
      type DROVASCRIPT_IDENT DROVASCRIPT_BRACKET_ROUND_OP list_arg_def DROVASCRIPT_BRACKET_ROUND_CL DROVASCRIPT_BRACKET_CURLY_OP list_inst DROVASCRIPT_BRACKET_CURLY_CL
        { $$ = scan.New(EScriptNode::Function, { $1, $2, $4, $7 }); }
    | type DROVASCRIPT_IDENT DROVASCRIPT_BRACKET_ROUND_OP DROVASCRIPT_BRACKET_ROUND_CL DROVASCRIPT_BRACKET_CURLY_OP list_inst DROVASCRIPT_BRACKET_CURLY_CL
        { $$ = scan.New(EScriptNode::Function, { $1, $2, nullptr, $6 }); }
    | type DROVASCRIPT_IDENT DROVASCRIPT_BRACKET_ROUND_OP list_arg_def DROVASCRIPT_BRACKET_ROUND_CL DROVASCRIPT_BRACKET_CURLY_OP DROVASCRIPT_BRACKET_CURLY_CL
        { $$ = scan.New(EScriptNode::Function, { $1, $2, $4 }); }
    | type DROVASCRIPT_IDENT DROVASCRIPT_BRACKET_ROUND_OP DROVASCRIPT_BRACKET_ROUND_CL DROVASCRIPT_BRACKET_CURLY_OP DROVASCRIPT_BRACKET_CURLY_CL
        { $$ = scan.New(EScriptNode::Function, { $1, $2 }); }
    ;

list_arg_def:
      arg_def
        { $$ = scan.Append(nullptr, $1); }
    | list_arg_def DROVASCRIPT_COMMA arg_def
        { $$ = scan.Append($1, $3); }
    ;

arg_def:
      type DROVASCRIPT_IDENT
        { $$ = scan.New(EScriptNode::Param, { $1, $2 }); }
    ;

main:
      DROVASCRIPT_MAIN DROVASCRIPT_BRACKET_ROUND_OP DROVASCRIPT_BRACKET_ROUND_CL DROVASCRIPT_BRACKET_CURLY_OP list_inst DROVASCRIPT_BRACKET_CURLY_CL
        { $$ = $5; }
    ;

list_inst:
      inst
        { $$ = scan.Append(nullptr, $1); }
    | list_inst inst
        { $$ = scan.Append($1, $2); }
    | inst_declare
        { $$ = scan.Append(nullptr, $1); }
    | list_inst inst_declare
        { $$ = scan.Append($1, $2); }
    | list_inst DROVASCRIPT_BRACKET_CURLY_OP list_inst DROVASCRIPT_BRACKET_CURLY_CL
        { $$ = scan.Append($1, $3); }
    ;

inst_declare_type:
      %empty
        { $$ = nullptr; }
    | type
    ;

inst_declare_initialvalue:
      %empty
        { $$ = nullptr; }
    | DROVASCRIPT_EQUAL exp_or_exp_from_type
        { $$ = scan.New(EScriptNode::Assign, { nullptr, $2 }); }
    | DROVASCRIPT_DOUBLE_ARROW exp_or_exp_from_type
        { $$ = scan.New(EScriptNode::AssignRef, { nullptr, $2 }); }
    ;

inst_declare_trait:
      %empty
        { $$ = nullptr; }
    | DROVASCRIPT_FOR exp
        { $$ = $2; }
    ;

inst_declare_alias:
      %empty
        { $$ = nullptr; }
    | DROVASCRIPT_AS DROVASCRIPT_IDENT
        { $$ = $2; }
    ;

inst_declare_percistence:
      %empty
        { $$ = nullptr; }
    | DROVASCRIPT_PERSISTENT
        { $$ = scan.New(EScriptNode::Integer, {}, 1); }
    | DROVASCRIPT_NETREAD
        { $$ = scan.New(EScriptNode::Integer, {}, 2); }
    | DROVASCRIPT_NETWRITE
        { $$ = scan.New(EScriptNode::Integer, {}, 3); }
    | DROVASCRIPT_METADATA
        { $$ = scan.New(EScriptNode::Integer, {}, 4); }
    ;

inst_declare:
      DROVASCRIPT_DECLARE inst_declare_percistence inst_declare_type DROVASCRIPT_IDENT inst_declare_alias inst_declare_trait inst_declare_initialvalue DROVASCRIPT_SEMICOLON
        { $$ = scan.New(EScriptNode::Declare, { $4, $3, $7, $5, $6 }, $2 ? $2->Integer : 0); }
    ;

inst:
      exp DROVASCRIPT_SEMICOLON
    | inst_switch
    | inst_switchtype
    | DROVASCRIPT_SLEEP DROVASCRIPT_BRACKET_ROUND_OP exp DROVASCRIPT_BRACKET_ROUND_CL DROVASCRIPT_SEMICOLON
        { $$ = scan.New(EScriptNode::Sleep, { $3 }); }
    | DROVASCRIPT_WAIT DROVASCRIPT_BRACKET_ROUND_OP exp DROVASCRIPT_BRACKET_ROUND_CL DROVASCRIPT_SEMICOLON
        { $$ = scan.New(EScriptNode::Wait, { $3 }); }
    | DROVASCRIPT_WAIT DROVASCRIPT_BRACKET_ROUND_OP exp DROVASCRIPT_COMMA exp DROVASCRIPT_BRACKET_ROUND_CL DROVASCRIPT_SEMICOLON
        { $$ = scan.New(EScriptNode::Wait, { $3, $5 }); }
    | DROVASCRIPT_LOG DROVASCRIPT_BRACKET_ROUND_OP exp DROVASCRIPT_BRACKET_ROUND_CL DROVASCRIPT_SEMICOLON
        { $$ = scan.New(EScriptNode::Log, { $3 }); }
    | DROVASCRIPT_BREAK DROVASCRIPT_SEMICOLON
        { $$ = scan.New(EScriptNode::Break); }
    | DROVASCRIPT_CONTINUE DROVASCRIPT_SEMICOLON
        { $$ = scan.New(EScriptNode::Continue); }
    | DROVASCRIPT_YIELD DROVASCRIPT_SEMICOLON
        { $$ = scan.New(EScriptNode::Yield); }
    | DROVASCRIPT_RETURN DROVASCRIPT_SEMICOLON
        { $$ = scan.New(EScriptNode::Return); }
    | DROVASCRIPT_RETURN exp DROVASCRIPT_SEMICOLON
        { $$ = scan.New(EScriptNode::Return, { $2 }); }
    | DROVASCRIPT_EXEC DROVASCRIPT_BRACKET_ROUND_OP exp DROVASCRIPT_BRACKET_ROUND_CL DROVASCRIPT_SEMICOLON
        { $$ = scan.New(EScriptNode::Exec, { $3 }); }
    | DROVASCRIPT_EXEC DROVASCRIPT_BRACKET_ROUND_OP exp DROVASCRIPT_COMMA exp DROVASCRIPT_BRACKET_ROUND_CL DROVASCRIPT_SEMICOLON
        { $$ = scan.New(EScriptNode::Exec, { $3, $5 }); }
    | DROVASCRIPT_LAUNCH DROVASCRIPT_BRACKET_ROUND_OP exp DROVASCRIPT_BRACKET_ROUND_CL DROVASCRIPT_SEMICOLON
        { $$ = scan.New(EScriptNode::Exec, { $3 }); }
    | DROVASCRIPT_LAUNCH DROVASCRIPT_BRACKET_ROUND_OP exp DROVASCRIPT_COMMA exp DROVASCRIPT_BRACKET_ROUND_CL DROVASCRIPT_SEMICOLON
        { $$ = scan.New(EScriptNode::Exec, { $3, $5 }); }
    | DROVASCRIPT_ASSERT DROVASCRIPT_BRACKET_ROUND_OP exp DROVASCRIPT_BRACKET_ROUND_CL DROVASCRIPT_SEMICOLON
        { $$ = scan.New(EScriptNode::Assert, { $3 }); }
    | DROVASCRIPT_ASSERT DROVASCRIPT_BRACKET_ROUND_OP exp DROVASCRIPT_COMMA exp DROVASCRIPT_BRACKET_ROUND_CL DROVASCRIPT_SEMICOLON
        { $$ = scan.New(EScriptNode::Assert, { $3, $5 }); }
    | exp DROVASCRIPT_EQUAL exp_or_exp_from_type DROVASCRIPT_SEMICOLON
        { $$ = scan.New(EScriptNode::Assign, { $1, $3 }); }
    | exp DROVASCRIPT_DOUBLE_ARROW exp_or_exp_from_type DROVASCRIPT_SEMICOLON
        { $$ = scan.New(EScriptNode::AssignRef, { $1, $3 }); }
    | exp DROVASCRIPT_PLUS DROVASCRIPT_EQUAL exp DROVASCRIPT_SEMICOLON
        { $$ = scan.New(EScriptNode::Assign, { $1, scan.New(EScriptNode::Add, { $1, $4 }) }); }
    | exp DROVASCRIPT_MINUS DROVASCRIPT_EQUAL exp DROVASCRIPT_SEMICOLON
        { $$ = scan.New(EScriptNode::Assign, { $1, scan.New(EScriptNode::Sub, { $1, $4 }) }); }
    | exp DROVASCRIPT_ASTERISK DROVASCRIPT_EQUAL exp DROVASCRIPT_SEMICOLON
        { $$ = scan.New(EScriptNode::Assign, { $1, scan.New(EScriptNode::Mul, { $1, $4 }) }); }
    | exp DROVASCRIPT_SLASH DROVASCRIPT_EQUAL exp DROVASCRIPT_SEMICOLON
        { $$ = scan.New(EScriptNode::Assign, { $1, scan.New(EScriptNode::Div, { $1, $4 }) }); }
    | exp DROVASCRIPT_PERCENT DROVASCRIPT_EQUAL exp DROVASCRIPT_SEMICOLON
        { $$ = scan.New(EScriptNode::Assign, { $1, scan.New(EScriptNode::Mod, { $1, $4 }) }); }
    | exp DROVASCRIPT_CARET DROVASCRIPT_EQUAL exp DROVASCRIPT_SEMICOLON
        { $$ = scan.New(EScriptNode::Assign, { $1, scan.New(EScriptNode::Concat, { $1, $4 }) }); }
    | DROVASCRIPT_IF DROVASCRIPT_BRACKET_ROUND_OP exp DROVASCRIPT_BRACKET_ROUND_CL bloc %prec IF_PREC
        { $$ = scan.New(EScriptNode::If, { $3, $5 }); }
    | DROVASCRIPT_IF DROVASCRIPT_BRACKET_ROUND_OP exp DROVASCRIPT_BRACKET_ROUND_CL bloc DROVASCRIPT_ELSE bloc
        { $$ = scan.New(EScriptNode::If, { $3, $5, $7 }); }
    | DROVASCRIPT_FOR DROVASCRIPT_BRACKET_ROUND_OP DROVASCRIPT_IDENT DROVASCRIPT_COMMA exp DROVASCRIPT_COMMA exp DROVASCRIPT_BRACKET_ROUND_CL bloc
        { $$ = scan.New(EScriptNode::For, { $3, $5, $7, $9 }); }
    | DROVASCRIPT_FOR DROVASCRIPT_BRACKET_ROUND_OP DROVASCRIPT_IDENT DROVASCRIPT_COMMA exp DROVASCRIPT_COMMA exp DROVASCRIPT_COMMA exp DROVASCRIPT_BRACKET_ROUND_CL bloc
        { $$ = scan.New(EScriptNode::For, { $3, $5, $7, $11 }); }
    | DROVASCRIPT_FOREACH DROVASCRIPT_BRACKET_ROUND_OP DROVASCRIPT_IDENT DROVASCRIPT_COMMA exp DROVASCRIPT_BRACKET_ROUND_CL bloc
        { $$ = scan.New(EScriptNode::ForEach, { $3, $5, $7 }); }
    | DROVASCRIPT_FOREACH DROVASCRIPT_BRACKET_ROUND_OP DROVASCRIPT_IDENT DROVASCRIPT_ARROW DROVASCRIPT_IDENT DROVASCRIPT_COMMA exp DROVASCRIPT_BRACKET_ROUND_CL bloc
        { $$ = scan.New(EScriptNode::ForEach, { $5, $7, $9, $3 }); }
    | DROVASCRIPT_FOREACH DROVASCRIPT_BRACKET_ROUND_OP DROVASCRIPT_IDENT DROVASCRIPT_IN exp DROVASCRIPT_BRACKET_ROUND_CL bloc
        { $$ = scan.New(EScriptNode::ForEach, { $3, $5, $7 }); }
    | DROVASCRIPT_FOREACH DROVASCRIPT_BRACKET_ROUND_OP DROVASCRIPT_IDENT DROVASCRIPT_ARROW DROVASCRIPT_IDENT DROVASCRIPT_IN exp DROVASCRIPT_BRACKET_ROUND_CL bloc
        { $$ = scan.New(EScriptNode::ForEach, { $5, $7, $9, $3 }); }
    | DROVASCRIPT_WHILE DROVASCRIPT_BRACKET_ROUND_OP exp DROVASCRIPT_BRACKET_ROUND_CL bloc
        { $$ = scan.New(EScriptNode::While, { $3, $5 }); }
    | DROVASCRIPT_MEANWHILE DROVASCRIPT_BRACKET_ROUND_OP exp DROVASCRIPT_BRACKET_ROUND_CL bloc
        { $$ = scan.New(EScriptNode::Meanwhile, { $3, $5 }); }
    | DROVASCRIPT_TRIPLE_MINUS DROVASCRIPT_IDENT DROVASCRIPT_TRIPLE_MINUS
        { $$ = scan.New(EScriptNode::LabelCall, { $2 }, 1); }
    | DROVASCRIPT_TRIPLE_PLUS DROVASCRIPT_IDENT DROVASCRIPT_TRIPLE_PLUS
        { $$ = scan.New(EScriptNode::LabelCall, { $2 }); }
    ;

inst_switch:
      DROVASCRIPT_SWITCH DROVASCRIPT_BRACKET_ROUND_OP exp DROVASCRIPT_BRACKET_ROUND_CL DROVASCRIPT_BRACKET_CURLY_OP list_case DROVASCRIPT_BRACKET_CURLY_CL
        { $$ = scan.New(EScriptNode::Switch, { $3, $6 }); }
    | DROVASCRIPT_SWITCH DROVASCRIPT_BRACKET_ROUND_OP exp DROVASCRIPT_BRACKET_ROUND_CL DROVASCRIPT_BRACKET_CURLY_OP list_case default DROVASCRIPT_BRACKET_CURLY_CL
        { $$ = scan.New(EScriptNode::Switch, { $3, $6, $7 }); }
    ;

inst_switchtype:
      DROVASCRIPT_SWITCHTYPE DROVASCRIPT_BRACKET_ROUND_OP exp DROVASCRIPT_BRACKET_ROUND_CL DROVASCRIPT_BRACKET_CURLY_OP list_casetype DROVASCRIPT_BRACKET_CURLY_CL
        { $$ = scan.New(EScriptNode::SwitchType, { $3, $6 }); }
    | DROVASCRIPT_SWITCHTYPE DROVASCRIPT_BRACKET_ROUND_OP exp DROVASCRIPT_BRACKET_ROUND_CL DROVASCRIPT_BRACKET_CURLY_OP list_casetype default DROVASCRIPT_BRACKET_CURLY_CL
        { $$ = scan.New(EScriptNode::SwitchType, { $3, $6, $7 }); }
    | DROVASCRIPT_SWITCHTYPE DROVASCRIPT_BRACKET_ROUND_OP exp DROVASCRIPT_AS DROVASCRIPT_IDENT DROVASCRIPT_BRACKET_ROUND_CL DROVASCRIPT_BRACKET_CURLY_OP list_casetype DROVASCRIPT_BRACKET_CURLY_CL
        { $$ = scan.New(EScriptNode::SwitchType, { $3, $8, nullptr, $5 }); }
    | DROVASCRIPT_SWITCHTYPE DROVASCRIPT_BRACKET_ROUND_OP exp DROVASCRIPT_AS DROVASCRIPT_IDENT DROVASCRIPT_BRACKET_ROUND_CL DROVASCRIPT_BRACKET_CURLY_OP list_casetype default DROVASCRIPT_BRACKET_CURLY_CL
        { $$ = scan.New(EScriptNode::SwitchType, { $3, $8, $9, $5 }); }
    ;

list_case:
      case
        { $$ = scan.Append(nullptr, $1); }
    | list_case case
        { $$ = scan.Append($1, $2); }
    ;

case:
      DROVASCRIPT_CASE exp DROVASCRIPT_COLON bloc
        { $$ = scan.New(EScriptNode::Case, { $2, $4 }); }
    ;

list_casetype:
      casetype
        { $$ = scan.Append(nullptr, $1); }
    | list_casetype casetype
        { $$ = scan.Append($1, $2); }
    ;

casetype:
      DROVASCRIPT_CASE DROVASCRIPT_TYPE_CLASS DROVASCRIPT_COLON bloc
        { $$ = scan.New(EScriptNode::CaseType, { $2, $4 }); }
    ;

default:
      DROVASCRIPT_DEFAULT DROVASCRIPT_COLON bloc
        { $$ = $3; }
    ;

bloc:
      inst
        { $$ = scan.Append(nullptr, $1); }
    | DROVASCRIPT_BRACKET_CURLY_OP list_inst error
        { scan.AddMessage("Missing closing brace DROVASCRIPT_BRACKET_CURLY_CL"); $$ = nullptr; }
    | DROVASCRIPT_BRACKET_CURLY_OP list_inst DROVASCRIPT_BRACKET_CURLY_CL
        { $$ = scan.SetPosition($2); }
    | DROVASCRIPT_BRACKET_CURLY_OP DROVASCRIPT_BRACKET_CURLY_CL
        { $$ = nullptr; }
    ;

list_exp:
      exp_or_exp_from_type
        { $$ = scan.Append(nullptr, $1); }
    | list_exp DROVASCRIPT_COMMA exp_or_exp_from_type
        { $$ = scan.Append($1, $3); }
    ;

exp_call_params:
      %empty
        { $$ = nullptr; }
    | list_exp
    ;

exp_call:
      exp_accessible DROVASCRIPT_DOT DROVASCRIPT_IDENT DROVASCRIPT_BRACKET_ROUND_OP exp_call_params DROVASCRIPT_BRACKET_ROUND_CL
        { $$ = scan.NewAt($1, EScriptNode::Call, { $3, $5, $1 }); }
    | DROVASCRIPT_IDENT DROVASCRIPT_DOUBLE_COLON DROVASCRIPT_IDENT DROVASCRIPT_BRACKET_ROUND_OP exp_call_params DROVASCRIPT_BRACKET_ROUND_CL
        { $$ = scan.NewAt($1, EScriptNode::Call, { $3, $5, $1 }, 1); }
    | DROVASCRIPT_IDENT DROVASCRIPT_BRACKET_ROUND_OP exp_call_params DROVASCRIPT_BRACKET_ROUND_CL
        { $$ = scan.NewAt($1, EScriptNode::Call, { $1, $3 }); }
    ;

exp_accessible:
      literal_accessible
    | exp_call
    | DROVASCRIPT_IDENT
    | DROVASCRIPT_CAST DROVASCRIPT_BRACKET_ROUND_OP DROVASCRIPT_TYPE_CLASS DROVASCRIPT_COMMA exp DROVASCRIPT_BRACKET_ROUND_CL
        { $$ = scan.New(EScriptNode::Cast, { $3, $5 }); }
    | DROVASCRIPT_BRACKET_ROUND_OP exp DROVASCRIPT_AS DROVASCRIPT_TYPE_CLASS DROVASCRIPT_BRACKET_ROUND_CL
        { $$ = scan.New(EScriptNode::Cast, { $4, $2 }); }
    | exp_accessible DROVASCRIPT_DOT DROVASCRIPT_IDENT
        { $$ = scan.NewAt($3, EScriptNode::Member, { $1, $3 }); }
    | exp_accessible DROVASCRIPT_BRACKET_SQUARE_OP exp DROVASCRIPT_BRACKET_SQUARE_CL
        { $$ = scan.NewAt($3, EScriptNode::Index, { $1, $3 }); }
    | exp_accessible DROVASCRIPT_DOT_COUNT
        { $$ = scan.NewAt($1, EScriptNode::ArrayCount, { $1 }); }
    | exp_accessible DROVASCRIPT_DOT_SORT DROVASCRIPT_BRACKET_ROUND_OP DROVASCRIPT_BRACKET_ROUND_CL
        { $$ = scan.NewAt($1, EScriptNode::ArraySort, { $1 }); }
    | exp_accessible DROVASCRIPT_DOT_SORTKEY DROVASCRIPT_BRACKET_ROUND_OP DROVASCRIPT_BRACKET_ROUND_CL
        { $$ = scan.NewAt($1, EScriptNode::ArraySortKey, { $1 }); }
    | exp_accessible DROVASCRIPT_DOT_ADD DROVASCRIPT_BRACKET_ROUND_OP exp_or_exp_from_type DROVASCRIPT_BRACKET_ROUND_CL
        { $$ = scan.NewAt($1, EScriptNode::ArrayAdd, { $1, $4 }); }
    | exp_accessible DROVASCRIPT_DOT_REMOVE_ELEM DROVASCRIPT_BRACKET_ROUND_OP exp DROVASCRIPT_BRACKET_ROUND_CL
        { $$ = scan.NewAt($1, EScriptNode::ArrayRemove, { $1, $4 }); }
    | exp_accessible DROVASCRIPT_DOT_REMOVE_KEY DROVASCRIPT_BRACKET_ROUND_OP exp DROVASCRIPT_BRACKET_ROUND_CL
        { $$ = scan.NewAt($1, EScriptNode::ArrayRemoveKey, { $1, $4 }); }
    | exp_accessible DROVASCRIPT_DOT_EXISTS_ELEM DROVASCRIPT_BRACKET_ROUND_OP exp DROVASCRIPT_BRACKET_ROUND_CL
        { $$ = scan.NewAt($1, EScriptNode::ArrayExists, { $1, $4 }); }
    | exp_accessible DROVASCRIPT_DOT_EXISTS_KEY DROVASCRIPT_BRACKET_ROUND_OP exp DROVASCRIPT_BRACKET_ROUND_CL
        { $$ = scan.NewAt($1, EScriptNode::ArrayExistsKey, { $1, $4 }); }
    | exp_accessible DROVASCRIPT_DOT_KEY_OF DROVASCRIPT_BRACKET_ROUND_OP exp DROVASCRIPT_BRACKET_ROUND_CL
        { $$ = scan.NewAt($1, EScriptNode::ArrayKeyOf, { $1, $4 }); }
    | exp_accessible DROVASCRIPT_DOT_CLEAR DROVASCRIPT_BRACKET_ROUND_OP DROVASCRIPT_BRACKET_ROUND_CL
        { $$ = scan.NewAt($1, EScriptNode::ArrayClear, { $1 }); }
    ;

exp_or_exp_from_type:
      exp
    | type
    ;

interpolated_string_inside:
      exp
    | exp DROVASCRIPT_CONCAT_AND_STRING_AND_CONCAT interpolated_string_inside
        { $$ = scan.New(EScriptNode::Concat, { $1, scan.New(EScriptNode::Concat, { $2, $3 }) }); }
    ;

exp:
      DROVASCRIPT_BRACKET_ROUND_OP exp error
        { scan.AddMessage("EScriptError_Parse_ParF"); $$ = nullptr; }
    | DROVASCRIPT_BRACKET_ROUND_OP exp DROVASCRIPT_BRACKET_ROUND_CL
        { $$ = $2; }
    | exp_accessible
    | literal
    | array
    | exp DROVASCRIPT_CARET exp
        { $$ = scan.NewAt($1, EScriptNode::Concat, { $1, $3 }); }
    | DROVASCRIPT_STRING_AND_CONCAT interpolated_string_inside DROVASCRIPT_CONCAT_AND_STRING
        { $$ = scan.New(EScriptNode::Concat, { $1, scan.New(EScriptNode::Concat, { $2, $3 }) }); }
    | exp DROVASCRIPT_DOUBLE_BAR exp
        { $$ = scan.NewAt($1, EScriptNode::Or, { $1, $3 }); }
    | exp DROVASCRIPT_DOUBLE_AMPERSAND exp
        { $$ = scan.NewAt($1, EScriptNode::And, { $1, $3 }); }
    | exp DROVASCRIPT_LOWER exp
        { $$ = scan.NewAt($1, EScriptNode::Lower, { $1, $3 }); }
    | exp DROVASCRIPT_LOWER_EQUAL exp
        { $$ = scan.NewAt($1, EScriptNode::LowerEqual, { $1, $3 }); }
    | exp DROVASCRIPT_DOUBLE_EQUAL exp
        { $$ = scan.NewAt($1, EScriptNode::Equal, { $1, $3 }); }
    | exp DROVASCRIPT_NOT_EQUAL exp
        { $$ = scan.NewAt($1, EScriptNode::NotEqual, { $1, $3 }); }
    | exp DROVASCRIPT_GREATER exp
        { $$ = scan.NewAt($1, EScriptNode::Greater, { $1, $3 }); }
    | exp DROVASCRIPT_GREATER_EQUAL exp
        { $$ = scan.NewAt($1, EScriptNode::GreaterEqual, { $1, $3 }); }
    | exp DROVASCRIPT_PLUS exp
        { $$ = scan.NewAt($1, EScriptNode::Add, { $1, $3 }); }
    | exp DROVASCRIPT_MINUS exp
        { $$ = scan.NewAt($1, EScriptNode::Sub, { $1, $3 }); }
    | exp DROVASCRIPT_ASTERISK exp
        { $$ = scan.NewAt($1, EScriptNode::Mul, { $1, $3 }); }
    | exp DROVASCRIPT_SLASH exp
        { $$ = scan.NewAt($1, EScriptNode::Div, { $1, $3 }); }
    | exp DROVASCRIPT_PERCENT exp
        { $$ = scan.NewAt($1, EScriptNode::Mod, { $1, $3 }); }
    | DROVASCRIPT_MINUS exp %prec UNARY_MINUS_PREC
        { $$ = scan.New(EScriptNode::Negate, { $2 }); }
    | DROVASCRIPT_EXCLAMATION exp %prec UNARY_MINUS_PREC
        { $$ = scan.New(EScriptNode::Not, { $2 }); }
    | exp DROVASCRIPT_IS DROVASCRIPT_TYPE_CLASS
        { $$ = scan.New(EScriptNode::Is, { $3, $1 }); }
    ;

list_elems:
      exp_or_exp_from_type DROVASCRIPT_ARROW exp_or_exp_from_type
        { $$ = scan.AppendPair(nullptr, $1, $3); }
    | list_elems DROVASCRIPT_COMMA exp_or_exp_from_type DROVASCRIPT_ARROW exp_or_exp_from_type
        { $$ = scan.AppendPair($1, $3, $5); }
    ;

array:
      DROVASCRIPT_BRACKET_SQUARE_OP list_exp DROVASCRIPT_BRACKET_SQUARE_CL
        { $$ = scan.New(EScriptNode::Array, { $2 }); }
    | DROVASCRIPT_BRACKET_SQUARE_OP list_elems DROVASCRIPT_BRACKET_SQUARE_CL
        { $$ = scan.New(EScriptNode::Array, { $2 }); }
    | DROVASCRIPT_LOWER exp DROVASCRIPT_COMMA exp DROVASCRIPT_GREATER %prec UNARY_MINUS_PREC
        { $$ = scan.New(EScriptNode::Vec2, { $2, $4 }); }
    | DROVASCRIPT_LOWER exp DROVASCRIPT_COMMA exp DROVASCRIPT_COMMA exp DROVASCRIPT_GREATER %prec UNARY_MINUS_PREC
        { $$ = scan.New(EScriptNode::Vec3, { $2, $4, $6 }); }
    ;

literal:
      literal_bool
    | literal_num
    | literal_string
    | literal_enum
    | literal_id
    ;

literal_can_start_with_minus_or_litteral_array:
      literal_bool
    | literal_num
    | literal_num_neg
    | literal_string
    | literal_enum
    | literal_id
    | literal_array
    | literal_vec2
    | literal_vec3
    ;

literal_accessible:
      literal_class
    ;

literal_vec2:
      DROVASCRIPT_LOWER literal_float_or_float_neg DROVASCRIPT_COMMA literal_float_or_float_neg DROVASCRIPT_GREATER
        { $$ = scan.New(EScriptNode::Vec2, { $2, $4 }); }
    ;

literal_vec3:
      DROVASCRIPT_LOWER literal_float_or_float_neg DROVASCRIPT_COMMA literal_float_or_float_neg DROVASCRIPT_COMMA literal_float_or_float_neg DROVASCRIPT_GREATER
        { $$ = scan.New(EScriptNode::Vec3, { $2, $4, $6 }); }
    ;

literal_bool:
      DROVASCRIPT_TRUE
        { $$ = scan.New(EScriptNode::True); }
    | DROVASCRIPT_FALSE
        { $$ = scan.New(EScriptNode::False); }
    ;

literal_id:
      DROVASCRIPT_IDENTUNASSIGNED
        { $$ = scan.New(EScriptNode::NullId); }
    ;

literal_num:
      DROVASCRIPT_NATURAL
    | DROVASCRIPT_FLOAT
    ;

literal_float_or_float_neg:
      DROVASCRIPT_FLOAT
    | DROVASCRIPT_MINUS DROVASCRIPT_FLOAT
        { $$ = scan.NegateNumber($2); }
    ;

literal_num_neg:
      DROVASCRIPT_MINUS DROVASCRIPT_NATURAL
        { $$ = scan.NegateNumber($2); }
    | DROVASCRIPT_MINUS DROVASCRIPT_FLOAT
        { $$ = scan.NegateNumber($2); }
    ;

literal_string:
      DROVASCRIPT_STRING
    | DROVASCRIPT_UNDERSCORE DROVASCRIPT_BRACKET_ROUND_OP DROVASCRIPT_STRING DROVASCRIPT_BRACKET_ROUND_CL
        { $$ = $3; }
    ;

literal_class:
      DROVASCRIPT_NULLPTR
        { $$ = scan.New(EScriptNode::Null); }
    | DROVASCRIPT_THIS
        { $$ = scan.New(EScriptNode::This); }
    ;

literal_enum:
      DROVASCRIPT_DOUBLE_COLON DROVASCRIPT_IDENT DROVASCRIPT_DOUBLE_COLON name_of_value
        { $$ = scan.New(EScriptNode::EnumValue, { nullptr, $2, $4 }); }
    | DROVASCRIPT_TYPE_CLASS DROVASCRIPT_DOUBLE_COLON DROVASCRIPT_IDENT DROVASCRIPT_DOUBLE_COLON name_of_value
        { $$ = scan.New(EScriptNode::EnumValue, { $1, $3, $5 }); }
    ;

name_of_value:
      DROVASCRIPT_IDENT
    | DROVASCRIPT_TYPE_VOID
    ;

list_literal_elems:
      literal_can_start_with_minus_or_litteral_array DROVASCRIPT_ARROW literal_can_start_with_minus_or_litteral_array
        { $$ = scan.AppendPair(nullptr, $1, $3); }
    | list_literal_elems DROVASCRIPT_COMMA literal_can_start_with_minus_or_litteral_array DROVASCRIPT_ARROW literal_can_start_with_minus_or_litteral_array
        { $$ = scan.AppendPair($1, $3, $5); }
    ;

list_literal:
      literal_can_start_with_minus_or_litteral_array
        { $$ = scan.Append(nullptr, $1); }
    | list_literal DROVASCRIPT_COMMA literal_can_start_with_minus_or_litteral_array
        { $$ = scan.Append($1, $3); }
    ;

literal_array:
      DROVASCRIPT_BRACKET_SQUARE_OP list_literal DROVASCRIPT_BRACKET_SQUARE_CL
        { $$ = scan.New(EScriptNode::Array, { $2 }); }
    | DROVASCRIPT_BRACKET_SQUARE_OP list_literal_elems DROVASCRIPT_BRACKET_SQUARE_CL
        { $$ = scan.New(EScriptNode::Array, { $2 }); }
    ;

type:
      DROVASCRIPT_TYPE_VOID
        { $$ = scan.New(EScriptNode::TypeVoid); }
    | DROVASCRIPT_TYPE_BOOLEAN
        { $$ = scan.New(EScriptNode::TypeBoolean); }
    | DROVASCRIPT_TYPE_INTEGER
        { $$ = scan.New(EScriptNode::TypeInteger); }
    | DROVASCRIPT_TYPE_REAL
        { $$ = scan.New(EScriptNode::TypeReal); }
    | DROVASCRIPT_TYPE_IDENT
        { $$ = scan.New(EScriptNode::TypeIdent); }
    | DROVASCRIPT_TYPE_TEXT
        { $$ = scan.New(EScriptNode::TypeText); }
    | DROVASCRIPT_TYPE_VEC2
        { $$ = scan.New(EScriptNode::TypeVec2); }
    | DROVASCRIPT_TYPE_VEC3
        { $$ = scan.New(EScriptNode::TypeVec3); }
    | DROVASCRIPT_TYPE_INT3
        { $$ = scan.New(EScriptNode::TypeInt3); }
    | DROVASCRIPT_TYPE_ISO4
        { $$ = scan.New(EScriptNode::TypeIso4); }
    | type DROVASCRIPT_BRACKET_SQUARE_OP type DROVASCRIPT_BRACKET_SQUARE_CL
        { $$ = scan.New(EScriptNode::TypeArray, { $1, $3 }); }
    | type DROVASCRIPT_BRACKET_SQUARE_OP DROVASCRIPT_BRACKET_SQUARE_CL
        { $$ = scan.New(EScriptNode::TypeArray, { $1, scan.New(EScriptNode::TypeVoid) }); }
    | DROVASCRIPT_TYPE_CLASS
    | DROVASCRIPT_DOUBLE_COLON DROVASCRIPT_IDENT
        { $$ = scan.New(EScriptNode::TypeEnum, { nullptr, $2 }); }
    | DROVASCRIPT_TYPE_CLASS DROVASCRIPT_DOUBLE_COLON DROVASCRIPT_IDENT
        { $$ = scan.New(EScriptNode::TypeEnum, { $1, $3 }); }
    ;
