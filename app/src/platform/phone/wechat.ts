import { askText } from '../dialogs'

/**
 * Has the user agree in WeChat that the shop may know his account; the answer is the code that says so, empty when he did not.
 * Without WeChat a line to type in stands for it: whoever is named there has agreed.
 */
export const authoriseWechat = async (): Promise<string> => (await askText('微信授权', '请输入微信号')).trim()
