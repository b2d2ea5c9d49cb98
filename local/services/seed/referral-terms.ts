/** What somebody agrees to before they refer a firm; an example, as the product's own terms come from its makers. */
export const referralTerms = {
  title: "Tolvo Referral Terms",
  version: "3",
  current: true,
  text: `# Tolvo Referral Terms

**Effective date:** January 1, 2027
**Version:** 3

## 1. What this covers

1.1 Referral means the name of a law firm, and of a person there, that you give to Tolvo through the application or its web site.

1.2 Who may refer. You may refer firms while you or your firm use Tolvo under an agreement in good standing.

## 2. Making a referral

2.1 Consent first. Refer only people who know that you are giving us their name and who expect to hear from us.

2.2 Honest words. You may say what you think of Tolvo. You may not

(a) promise a price, a feature or a result in our name,

(b) send bulk messages, or

(c) offer the person anything for signing up.

2.3 Disclosure. Every introduction that we send for you says that you may receive a fee.

## 3. Which referrals count

3.1 First come. A referral counts when neither we nor another partner were in touch with the firm before. The application shows the others as already known.

3.2 Your duties as a lawyer. You decide whether the rules of your bar allow you to take a fee. If they do not, tell us, and no fee is recorded.

## 4. The fee

4.1 When it is earned. A fee is earned for each month in which the referred firm pays for Tolvo, for its first twelve months.

| What the firm pays | Your fee |
| --- | --- |
| Monthly seats | 10 % |
| A year in advance | 10 %, in twelve parts |

4.2 Payment. We pay by bank transfer in the month after the one in which we were paid. We need your W-9 before the first payment.

4.3 Refunds. When we pay a firm back, the fee for that payment is taken off the next one.

4.4 Taxes. Taxes on the fee are yours to pay.

4.5 Your choice. You choose whether later referrals earn a fee for you or a credit for your firm. Earlier referrals stay as they are.

4.6 Credit for your firm. Only an owner or administrator may choose it. The credit belongs to the firm, lowers its next invoices, carries forward, and is never paid out in cash. Whoever chooses it agrees to this for the firm.

## 5. Ending

5.1 Either side may end this at any time. Fees that were earned until then are still paid.

5.2 Changes. When these terms change, the application asks you to accept the new version before your next referral.
`,
};
