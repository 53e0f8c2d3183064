/*
 * Configures linting in blocks that go from all TypeScript to narrower folders, then to one single
 * file and the templates. A file gets the rules of each block that matches it, and a later block
 * wins over an earlier one, so the exception for `app/core/address.ts` has to stay below the block
 * for `app`. Two rules are the project's own and come in as inline plugins: `oneDirection` from
 * the scripts folder, and `trustedMarkup` from here. The promise rules need type information, so a
 * TypeScript file has to belong to one of the two tsconfig projects.
 */
import angular from 'angular-eslint';
import { defineConfig, globalIgnores } from 'eslint/config';
import ts from 'typescript-eslint';
import { oneDirection, placeOf } from './scripts/one-direction.js';

/**
 * Takes 'app-card' and 'page-2', but not 'appCard', '2-page' or 'a--b'. It is pasted between
 * slashes into the selector of a syntax rule below, so it must not contain a slash itself.
 */
const kebabCase = '^[a-z][a-z0-9]*(-[a-z0-9]+)*$';

/** Where staff's own markup is shown unchecked. Everything else may hold what members wrote, and goes through `| clean`. */
const trustedMarkup = {
  meta: { schema: [] },
  // Looks at the import and not at the template. Just the end of the path is compared, so it makes
  // no difference from how deep a folder the pipe is imported.
  create(context) {
    // The name comes from `placeOf`, so the four exempt names below must be written as that
    // function returns them.
    const { name } = placeOf(context.filename);
    return {
      ImportDeclaration(node) {
        if (/\/sanitize\.pipe$/.test(node.source.value) && !['code', 'content', 'sequences', 'shop'].includes(name))
          context.report({ node, message: '`| sanitize` trusts the markup. Use `| clean`, which takes out what could run.' });
      },
    };
  },
};

/**
 * The processor hands inline templates on as HTML, so the last block checks those as well as the
 * template files. `checksVoidReturn: false` lets async functions serve as event handlers, and
 * `null: 'ignore'` permits `== null` as the short test for null and undefined. Turning off
 * `no-restricted-imports` for `app/core/address.ts` lifts all three import bans there, not just
 * the one on `ActivatedRoute`.
 */
export default defineConfig(
  globalIgnores(['dist', 'node_modules', 'data', 'test-results', 'android', 'ios', '.angular']),
  {
    files: ['**/*.ts'],
    extends: [ts.configs.strict, ts.configs.stylistic],
    languageOptions: { parserOptions: { project: ['tsconfig.json', 'tsconfig.app.json'], tsconfigRootDir: import.meta.dirname } },
    rules: {
      // A write that nobody waits for is a failure that nobody hears of.
      '@typescript-eslint/no-floating-promises': [
        'error',
        { allowForKnownSafeCalls: [{ from: 'package', name: ['test', 'describe', 'it', 'suite'], package: 'node:test' }] },
      ],
      '@typescript-eslint/no-misused-promises': ['error', { checksVoidReturn: false }],
      '@typescript-eslint/await-thenable': 'error',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_', ignoreRestSiblings: true }],
      '@typescript-eslint/no-dynamic-delete': 'off',
      '@typescript-eslint/no-empty-function': 'off',
      '@typescript-eslint/no-extraneous-class': 'off',
      '@typescript-eslint/no-invalid-void-type': 'off',
      '@typescript-eslint/no-non-null-assertion': 'off',
      eqeqeq: ['error', 'always', { null: 'ignore' }],
      'prefer-const': ['error', { destructuring: 'all' }],
    },
  },
  {
    files: ['app/**/*.ts', 'domain/**/*.ts', 'server/**/*.ts'],
    plugins: { folders: { rules: { 'one-direction': oneDirection } } },
    rules: {
      'folders/one-direction': 'error',
      'no-restricted-properties': [
        'error',
        {
          object: 'URL',
          property: 'parse',
          message: 'Phones of a few years ago don’t know it. `urlOf` of `domain/outside.ts` does the same.',
        },
      ],
    },
  },
  {
    files: ['app/**/*.ts'],
    plugins: { app: { rules: { 'trusted-markup': trustedMarkup } } },
    extends: [angular.configs.tsRecommended],
    processor: angular.processInlineTemplates,
    rules: {
      'app/trusted-markup': 'error',
      '@typescript-eslint/no-restricted-imports': [
        'error',
        {
          name: '@ionic/angular',
          allowTypeImports: true,
          message: '`npm run format` takes each control from its own file, so that pages load only theirs.',
        },
        {
          name: '@angular/common',
          importNames: ['CurrencyPipe', 'DatePipe', 'DecimalPipe', 'PercentPipe', 'TitleCasePipe', 'formatDate', 'formatNumber'],
          message: 'Whoever opens the app would wait for these, whichever page uses them. `app/README.md` names ours.',
        },
        {
          name: '@angular/router',
          importNames: ['ActivatedRoute'],
          message:
            'A page is taken up again for another address, so it must not read its own once: it has what that says as `input()`, other code by `pagePath()` and `pageQuery()`.',
        },
      ],
      '@angular-eslint/component-selector': 'off',
      '@angular-eslint/directive-selector': ['error', { type: 'attribute', prefix: 'app', style: 'camelCase' }],
      '@angular-eslint/prefer-on-push-component-change-detection': 'off',
      'no-restricted-syntax': [
        'error',
        {
          selector: `Decorator[expression.callee.name='Component'] Property[key.name='selector'] > Literal:not([value=/${kebabCase}/])`,
          message: "A component's selector is written in kebab-case.",
        },
      ],
    },
  },
  { files: ['app/core/address.ts'], rules: { '@typescript-eslint/no-restricted-imports': 'off' } },
  {
    files: ['**/*.html'],
    ignores: ['app/index.html'],
    extends: [angular.configs.templateRecommended, angular.configs.templateAccessibility],
  },
);
