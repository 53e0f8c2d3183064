import assert from 'node:assert/strict';
import { test } from 'node:test';
import { asTitle, failsCheck, isEmail, isPlainEmail, signupErrorLine, type SignupCheck } from './users.ts';

test('email addresses', () => {
  const cases: [address: string, any: boolean, plain: boolean][] = [
    ['anna@studio.com', true, true],
    ['anna.smith+yoga@mail.studio.co', true, true],
    ['anna@studio', false, false],
    ['anna@studio.c', false, false],
    ['anna@@studio.com', false, false],
    [' anna@studio.com', false, false],
    ['anna smith@studio.com', false, false],
    ['anna@studio.com, bob@studio.com', false, false],
    ['anna..smith@studio.com', false, true],
    ['"anna smith"@studio.com', true, false],
    ['anna@[10.0.0.1]', true, false],
    ["o'neil@studio.com", true, true],
    ['', false, false],
  ];
  for (const [address, any, plain] of cases) assert.deepEqual([isEmail(address), isPlainEmail(address)], [any, plain], address);
});

const form = { email: 'anna@studio.com', firstName: 'Anna', lastName: 'Smith', password: '123456', confirmPassword: '123456' };

test('a sign-up form is checked field by field', () => {
  assert.ok(!failsCheck('password', form));
  assert.ok(failsCheck('password', { ...form, password: '12345' }));
  assert.ok(failsCheck('passwordConfirm', { ...form, confirmPassword: '1234567' }));
});

test('the error line leads from field to field', () => {
  const cases: [failed: SignupCheck[], typed: Partial<typeof form>, line: string][] = [
    [['email', 'firstName', 'surname', 'password', 'passwordConfirm'], { email: 'anna' }, ''],
    [['email', 'firstName', 'surname', 'password', 'passwordConfirm'], { email: 'anna@' }, 'Please give your whole email address.'],
    [['firstName', 'surname', 'password', 'passwordConfirm'], {}, 'Please add a first name.'],
    [['surname', 'password', 'passwordConfirm'], {}, ' Please add a last name.'],
    [['email', 'surname', 'password'], {}, 'Please give your whole email address. Please add a last name.'],
    [['password', 'passwordConfirm'], { password: '', confirmPassword: '' }, ''],
    [['password', 'passwordConfirm'], { password: '12' }, ' Password must be at least 6 characters.'],
    [['passwordConfirm'], { confirmPassword: '12' }, " Passwords don't match."],
    [['passwordConfirm'], { confirmPassword: '' }, ''],
    [[], {}, ''],
  ];
  for (const [failed, typed, line] of cases) {
    assert.equal(signupErrorLine(new Set(failed), { ...form, ...typed }).join(''), line, `${failed} ${JSON.stringify(typed)}`);
  }
});

test('a title keeps the capitals that people typed, and begins with one if it has none', () => {
  const titles = ['towels', 'élan vital', '35 cm', 'XL bag', 'iPhone repair', '', null].map(asTitle);
  assert.deepEqual(titles, ['Towels', 'Élan vital', '35 cm', 'XL bag', 'iPhone repair', '', '']);
});
