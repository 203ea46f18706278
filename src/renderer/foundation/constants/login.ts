export const LoginTypes = { WECHAT: 0, PHONE: 1 } as const;

export const LOGIN_RESULTS = { 0: '登录成功', 1: '登录失败', [-1]: '登录失效' } as const;
